/*
 * Turns ASS subtitles into SRT in one pass over the lines. Format lines set the columns by which
 * later Style and Dialogue lines are read, and Style lines collect the italic styles that later
 * Dialogue lines look up, so the order of lines in the text matters. Each Dialogue line that has
 * valid times and words left after conversion becomes a cue, and the cues are written together at
 * the end.
 */
import { replaceClosed } from "../replace_closed.ts";
import { cleanCueLines, splitSubtitleLines } from "./subtitle_text.ts";
import { type ConvertedCue, writeConvertedCuesAsSrt } from "./write_srt.ts";

/**
 * Holds until a Format line in the events section names other columns.
 */
const usualColumns = "Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text";

/** Keeps of the looks only what is italic or bold. Drawings are left out. */
export function convertAssToSrt(text: string): string {
  const italicStyles = new Set<string>();
  const cues: ConvertedCue[] = [];
  let styleColumns: Columns | null = null;
  let eventColumns = readColumns(usualColumns);
  let section: "events" | "styles" | null = null;

  for (const line of splitSubtitleLines(text).map((other) => other.trim())) {
    // Any other bracketed line sets the section to null, so that a Format line below it changes no
    // columns.
    if (line.startsWith("[") && line.endsWith("]")) section = sectionOf(line);
    const colon = line.indexOf(":");
    if (colon < 0) continue;
    const key = line.slice(0, colon).trim().toLowerCase();
    const value = line.slice(colon + 1).trimStart();
    if (key === "format") {
      if (section === "events") eventColumns = readColumns(value);
      else if (section === "styles") styleColumns = readColumns(value);
    } else if (key === "style" && styleColumns) {
      // Without a Format line for styles the places are unknown, and Style lines are passed over.
      const fields = value.split(",");
      const name = fields[styleColumns.places.get("name") ?? -1]?.trim();
      const italic = fields[styleColumns.places.get("italic") ?? -1]?.trim();
      // Any value but "0" counts as italic, also the usual "-1".
      if (name !== undefined && italic !== undefined && italic !== "0") italicStyles.add(name);
    } else if (key === "dialogue") {
      const fields = splitAssFields(value, eventColumns.count);
      // A column that the Format line lacks gives place -1, thus undefined.
      const field = (name: string) => fields[eventColumns.places.get(name) ?? -1];
      const [start, end, words] = [parseAssTime(field("start")), parseAssTime(field("end")), field("text")];
      // The digit after \p keeps \pos and \p0 from being taken for a drawing.
      if (start === null || end === null || words === undefined || /\\p[1-9]/.test(words)) continue;
      const style = field("style")?.trim().replace(/^\*/, "") ?? "";
      const converted = convertAssText(words, italicStyles.has(style));
      if (converted) cues.push({ start, end, text: converted });
    }
  }
  return writeConvertedCuesAsSrt(cues);
}

function sectionOf(line: string): "events" | "styles" | null {
  if (/^\[events\]$/i.test(line)) return "events";
  return /styles/i.test(line) ? "styles" : null;
}

interface Columns {
  /**
   * Includes repeated names, since each still takes up a field.
   */
  readonly count: number;
  /** By name, in lower case; the first of a name counts. */
  readonly places: ReadonlyMap<string, number>;
}

function readColumns(text: string): Columns {
  const names = text.split(",").map((name) => name.trim().toLowerCase());
  const places = new Map<string, number>();
  for (const [place, name] of names.entries()) if (!places.has(name)) places.set(name, place);
  return { count: names.length, places };
}

/** The last field keeps its commas. */
function splitAssFields(value: string, count: number): string[] {
  // With a count of 3, "1,2,Well, yes" gives "1", "2" and "Well, yes".
  const fields = value.split(",");
  return fields.length <= count ? fields : [...fields.slice(0, count - 1), fields.slice(count - 1).join(",")];
}

/**
 * Milliseconds, or null for a missing or malformed time. The fraction is padded to three digits:
 * "1:02:03.45" is 3723 seconds and 450 ms, thus 3723450.
 */
function parseAssTime(text: string | undefined): number | null {
  const found = /^(\d+):(\d{1,2}):(\d{2})[.:](\d{1,3})$/.exec(text?.trim() ?? "");
  if (!found) return null;
  const [hours, minutes, seconds] = found.slice(1, 4).map(Number) as [number, number, number];
  return ((hours * 60 + minutes) * 60 + seconds) * 1000 + Number(found[4]!.padEnd(3, "0"));
}

function convertAssText(text: string, isStyleItalic: boolean): string {
  const open: string[] = [];
  let hasItalicSwitch = false;
  // Each block in braces shrinks to the italic and bold tags it switches, so places, colours and
  // the like vanish.
  const tagged = replaceClosed(text, "}", /\{[^}]*\}/g, (block) => {
    let tags = "";
    // The lookahead keeps a weight such as \b100 from being read as \b1.
    for (const [, tag, value] of block.matchAll(/\\([ib])([01])(?![0-9a-zA-Z])/g) as Iterable<string[]>) {
      if (tag === "i") hasItalicSwitch = true;
      // Only a real change writes a tag: a second \i1 or a \i0 with nothing open adds none.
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
  // What is still open at the end is closed here, the last opened first.
  const closed =
    tagged +
    open
      .reverse()
      .map((tag) => `</${tag}>`)
      .join("");
  const lines = cleanCueLines(closed.replace(/\\[Nn]/g, "\n").replaceAll("\\h", " "));
  // A switch in the words, even \i0, takes precedence over the style for the whole cue.
  return isStyleItalic && !hasItalicSwitch && lines ? `<i>${lines}</i>` : lines;
}
