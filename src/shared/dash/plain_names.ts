import { xmlPieces } from "../xml/xml_pieces.ts";
import { dashStart } from "./dash_start.ts";

/** Most players find the elements of a manifest only when their names have no prefix. Any other text stays as it is. */
export function withPlainNames(text: string): string {
  if (!dashStart(text)) return text;
  const written: string[] = [];
  let copied = 0;
  const cut = (start: number, end: number) => {
    written.push(text.slice(copied, start));
    copied = end;
  };
  let prefix: string | null = null;
  for (const piece of xmlPieces(text)) {
    if (piece.kind === "text") continue;
    if (piece.kind === "open") prefix ??= piece.name.slice(0, piece.name.indexOf(":") + 1);
    if (!prefix) return text;
    const name = piece.start + (piece.kind === "open" ? 1 : 2);
    // One tag may close several elements
    if (name > copied && text.startsWith(prefix, name)) cut(name, name + prefix.length);
    // Names without a prefix belong to what "xmlns" alone names
    const vocabulary =
      piece.kind === "open" && piece.attributes.find((each) => each.name === `xmlns:${prefix?.slice(0, -1)}`);
    if (vocabulary) cut(vocabulary.nameStart + "xmlns".length, vocabulary.nameStart + vocabulary.name.length);
  }
  return written.join("") + text.slice(copied);
}
