/**
 * Replaces what a pattern that ends with `end` matches. Text after the last `end` holds no match: looking for one there
 * takes as long as the square of its length, and strangers write texts that are made for it.
 */
export function replaceClosed(
  text: string,
  end: string,
  pattern: RegExp,
  replace: (found: string, ...groups: string[]) => string,
): string {
  const closed = text.lastIndexOf(end) + end.length;
  if (closed < end.length) return text;
  return text.slice(0, closed).replace(pattern, replace) + text.slice(closed);
}
