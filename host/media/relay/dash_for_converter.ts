import { withPlainNames } from "../../../src/shared/dash/plain_names.ts";
import { type DashRepresentation, readDash } from "../../../src/shared/dash/read_dash.ts";
import { xmlPieces } from "../../../src/shared/xml/xml_pieces.ts";

/** Its library knows only plain names, and would open every quality of the picture, though it shows the first. */
export function dashForConverter(
  text: string,
  isBetter: (quality: DashRepresentation, than: DashRepresentation) => boolean,
): string {
  const plain = withPlainNames(text);
  // In the order of the text
  const isWanted = readDash(plain, "").periods.flatMap(({ sets }) =>
    sets.flatMap(({ kind, representations }) => {
      const best = representations.reduce((best, other) => (isBetter(other, best) ? other : best));
      const written = representations.filter(({ elements }) => elements[0]!.name === "Representation");
      return written.map((each) => kind !== "video" || each === best);
    }),
  );
  const kept: string[] = [];
  let copied = 0;
  let place = 0;
  /** Names of the open elements, with where they begin. */
  const open: { readonly name: string; readonly start: number; readonly isWanted: boolean }[] = [];
  for (const piece of xmlPieces(plain)) {
    if (piece.kind === "text") continue;
    if (piece.kind === "open") {
      const isQuality = piece.name === "Representation" && open.at(-1)?.name === "AdaptationSet";
      open.push({ name: piece.name, start: piece.start, isWanted: !isQuality || isWanted[place++] !== false });
      if (!piece.isEmpty) continue;
    }
    const closed = open.pop()!;
    if (closed.isWanted) continue;
    kept.push(plain.slice(copied, closed.start));
    copied = piece.end;
  }
  return kept.join("") + plain.slice(copied);
}
