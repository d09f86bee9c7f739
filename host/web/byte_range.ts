/** First and last byte; null for a header that asks for nothing this server knows, which then means the whole. */
export function parseRange(range: string, length: number): [number, number] | "outside" | null {
  const match = /^bytes=(\d*)-(\d*)$/.exec(range.trim());
  if (match === null || (match[1] === "" && match[2] === "")) return null;
  const start = match[1] === "" ? Math.max(0, length - Number(match[2])) : Number(match[1]);
  const end = match[1] === "" || match[2] === "" ? length - 1 : Math.min(Number(match[2]), length - 1);
  return start >= length || end < start ? "outside" : [start, end];
}
