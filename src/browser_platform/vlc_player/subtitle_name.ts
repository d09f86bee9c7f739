import type { SubtitleChoice } from "../media_engine/medium.ts";

/** Tells in words what this engine has no other field for. */
export function subtitleName({ label, forced, bitmap, codec }: SubtitleChoice): string | null {
  const marks = [bitmap && (codec?.includes("pgs") ? "PGS" : "VobSub"), forced && "Forced"];
  const name = [label, ...marks.filter((mark) => mark && !label?.toLowerCase().includes(mark.toLowerCase()))];
  return name.filter(Boolean).join(" ") || null;
}
