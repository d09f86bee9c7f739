/**
 * Splits text at any of three line endings; CRLF goes first, else it would count as two breaks.
 */
export function splitSubtitleLines(text: string): string[] {
  return text
    .replace(/^\uFEFF/, "")
    .replaceAll("\r\n", "\n")
    .replaceAll("\r", "\n")
    .split("\n");
}

/** Every line trimmed, without the empty ones. */
export function cleanCueLines(text: string): string {
  return text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean)
    .join("\n");
}
