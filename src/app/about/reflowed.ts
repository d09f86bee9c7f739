/** A text broken at the width of a terminal, with lines that end where their paragraphs do; lists stay lists. */
export function reflowed(text: string): string {
  return text.replace(/\r\n?/g, "\n").replace(/(?<=\S.{54,})[ \t]*\n[ \t]*(?![\s*•=-]|\d+[.)]|\(\w{1,3}\) )/g, " ");
}
