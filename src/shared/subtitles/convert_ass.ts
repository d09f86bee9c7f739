import { replaceClosed } from "../replace_closed.ts";
import { cleanCueLines, splitSubtitleLines } from "./subtitle_text.ts";
import { type ConvertedCue, writeConvertedCuesAsSrt } from "./write_srt.ts";

const usualColumns = "layer,start,end,style,name,marginl,marginr,marginv,effect,text".split(",");

/** Keeps of the looks only what is italic or bold. Drawings are left out. */
export function convertAssToSrt(text: string): string {
  const italicStyles = new Set<string>();
  const cues: ConvertedCue[] = [];
  let styleColumns: string[] | null = null;
  let eventColumns = usualColumns;
  let section = "";

  for (const line of splitSubtitleLines(text).map((other) => other.trim())) {
    if (line.startsWith("[") && line.endsWith("]")) section = line.toLowerCase();
    const colon = line.indexOf(":");
    if (colon < 0) continue;
    const key = line.slice(0, colon).trim().toLowerCase();
    const value = line.slice(colon + 1).trimStart();
    if (key === "format") {
      const columns = value.split(",").map((column) => column.trim().toLowerCase());
      if (section === "[events]") eventColumns = columns;
      else if (section.includes("styles")) styleColumns = columns;
    } else if (key === "style" && styleColumns) {
      const fields = value.split(",");
      const name = fields[styleColumns.indexOf("name")]?.trim();
      const italic = fields[styleColumns.indexOf("italic")]?.trim();
      if (name !== undefined && italic !== undefined && italic !== "0") italicStyles.add(name);
    } else if (key === "dialogue") {
      const fields = splitAssFields(value, eventColumns.length);
      const field = (name: string) => fields[eventColumns.indexOf(name)];
      const [start, end, words] = [parseAssTime(field("start")), parseAssTime(field("end")), field("text")];
      if (start === null || end === null || words === undefined || /\\p[1-9]/.test(words)) continue;
      const style = field("style")?.trim().replace(/^\*/, "") ?? "";
      const converted = convertAssText(words, italicStyles.has(style));
      if (converted) cues.push({ start, end, text: converted });
    }
  }
  return writeConvertedCuesAsSrt(cues);
}

/** The last field keeps its commas. */
function splitAssFields(value: string, count: number): string[] {
  const fields = value.split(",");
  return fields.length <= count ? fields : [...fields.slice(0, count - 1), fields.slice(count - 1).join(",")];
}

function parseAssTime(text: string | undefined): number | null {
  const found = /^(\d+):(\d{1,2}):(\d{2})[.:](\d{1,3})$/.exec(text?.trim() ?? "");
  if (!found) return null;
  const [hours, minutes, seconds] = found.slice(1, 4).map(Number) as [number, number, number];
  return ((hours * 60 + minutes) * 60 + seconds) * 1000 + Number(found[4]!.padEnd(3, "0"));
}

function convertAssText(text: string, isStyleItalic: boolean): string {
  const open: string[] = [];
  let hasItalicSwitch = false;
  const tagged = replaceClosed(text, "}", /\{[^}]*\}/g, (block) => {
    let tags = "";
    for (const [, tag, value] of block.matchAll(/\\([ib])([01])(?![0-9a-zA-Z])/g) as Iterable<string[]>) {
      if (tag === "i") hasItalicSwitch = true;
      const at = open.indexOf(tag!);
      if (value === "1" && at < 0) {
        open.push(tag!);
        tags += `<${tag}>`;
      } else if (value === "0" && at >= 0) {
        open.splice(at, 1);
        tags += `</${tag}>`;
      }
    }
    return tags;
  });
  const closed =
    tagged +
    open
      .reverse()
      .map((tag) => `</${tag}>`)
      .join("");
  const lines = cleanCueLines(closed.replace(/\\[Nn]/g, "\n").replaceAll("\\h", " "));
  return isStyleItalic && !hasItalicSwitch && lines ? `<i>${lines}</i>` : lines;
}
