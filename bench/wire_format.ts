/*
 * Sends 10,000 generated catalogue entries through the wire format and back, does the same with
 * JSON, and reports how many times longer the wire format takes.
 */
import { ItemBox } from "../src/shared/messages/index.ts";
import { list, record } from "../src/shared/wire/index.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

const Catalogue = record("Catalogue", { items: list(ItemBox) });

/** Encoding and decoding of 10,000 catalogue entries. */
export async function run(): Promise<Measurement[]> {
  // Made once, before the clock runs, so both sides encode the same objects and creating them
  // isn't measured.
  const items = Array.from({ length: 10_000 }, (_, index) => entry(index));
  const [ours, json] = await compareTimes(
    25,
    () => Catalogue.fromBytes(Catalogue.toBytes({ items })),
    () => JSON.parse(JSON.stringify({ items })),
  );
  return [
    {
      name: "wire format against JSON",
      ratio: ours / json,
      limit: 2,
      detail: `${ours.toFixed(1)} ms and ${json.toFixed(1)} ms for ${items.length} entries, there and back`,
    },
  ];
}

/** Without maps, which JSON doesn't write. */
function entry(index: number): ItemBox {
  // Every third entry is a series and has a season, while the others leave it null. Index 76 gives
  // a movie of 1951 with a vote of 7.6, so the values vary but stay within plausible bounds.
  const isSeries = index % 3 === 0;
  return ItemBox.make({
    id: `site-${index}`,
    title: `El último tren número ${index}`,
    type: isSeries ? "tv" : "movie",
    updatedAt: 1_760_000_000_000 + index,
    overview: "Una familia vuelve al pueblo que dejó hace años y encuentra a alguien que no debía estar allí.",
    idTmdb: 100_000 + index,
    year: 1950 + (index % 75),
    genres: "Drama, Misterio",
    posterPath: `/poster${index}.jpg`,
    voteAverage: (index % 100) / 10,
    releaseDate: "2024-03-15",
    originalTitle: `The last train ${index}`,
    backdropPath: `/backdrop${index}.jpg`,
    idProvPairsSlug: `{"site":"title-${index}"}`,
    idSite: "site",
    season: isSeries ? 2 : null,
  });
}
