import { localName } from "../xml/read_xml.ts";
import { xmlPieces } from "../xml/xml_pieces.ts";

/** What the beginning of a text shows it to be; null when it is no DASH manifest. */
export function dashStart(text: string): { readonly isLive: boolean } | null {
  try {
    for (const piece of xmlPieces(text)) {
      if (piece.kind === "text" && text.slice(piece.start, piece.end).trim() === "") continue;
      if (piece.kind !== "open" || localName(piece.name) !== "MPD") return null;
      const type = piece.attributes.find(({ name }) => name === "type");
      return { isLive: isLiveType(type && text.slice(type.start, type.end)) };
    }
  } catch {
    // Another kind of text
  }
  return null;
}

export function isLiveType(type: string | undefined): boolean {
  return type?.trim().toLowerCase() === "dynamic";
}
