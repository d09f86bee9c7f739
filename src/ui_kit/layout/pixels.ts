/** A style length: numbers are logical pixels. */
export function px(length: number | string): string {
  return typeof length === "number" ? `${length}px` : length;
}
