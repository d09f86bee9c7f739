import { replaceClosed } from "../../../../src/shared/replace_closed.ts";

const fieldsBeforeAssText = 8;
/** Looks from the first brace after each closed one: from every brace, a line full of them would take forever. */
const drawingTag = /(^|\})[^{}]*\{[^}]*\\p[1-9]/;

/** The lines of one subtitle, with `<i>`, `<b>` and `<u>` as their only marks where the format has its own. */
export function textOfPacket(codec: string, data: Buffer): string {
  if (codec === "mov_text") return data.toString("utf8", 2, 2 + (data.length < 2 ? 0 : data.readUInt16BE(0))).trim();
  const text = data.toString("utf8").replaceAll("\0", "").replaceAll("\r\n", "\n").trim();
  return codec === "ass" || codec === "ssa" ? textOfAss(text) : text;
}

function textOfAss(event: string): string {
  const text = event.split(",").slice(fieldsBeforeAssText).join(",");
  // A drawing is no text
  if (drawingTag.test(text)) return "";
  const open: string[] = [];
  const marked = replaceClosed(text, "}", /\{([^}]*)\}/g, (_, commands = "") => {
    let marks = "";
    for (const [, mark, on] of commands.matchAll(/\\([ibu])(\d+)(?=\\|$|\s)/g)) {
      if (mark === undefined || (on !== "0") === open.includes(mark)) continue;
      if (on !== "0") {
        open.push(mark);
        marks += `<${mark}>`;
        continue;
      }
      // Marks close in the order in which they nest
      const inner = open.splice(open.indexOf(mark)).slice(1);
      marks += [...inner]
        .reverse()
        .map((each) => `</${each}>`)
        .join("");
      marks += `</${mark}>${inner.map((each) => `<${each}>`).join("")}`;
      open.push(...inner);
    }
    return marks;
  });
  const closed =
    marked +
    [...open]
      .reverse()
      .map((mark) => `</${mark}>`)
      .join("");
  return closed
    .replace(/\\[Nn]/g, "\n")
    .replaceAll("\\h", " ")
    .trim();
}
