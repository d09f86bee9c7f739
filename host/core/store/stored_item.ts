import { ItemBox, type MediaType, mediaTypes } from "../../../src/shared/messages/index.ts";

/**
 * An entry is stored as JSON by field names, so that files outlive changes of the record: unknown fields are passed
 * over, missing ones are absent. Maps are lists of pairs, which keeps the order of number-like keys.
 */
export function storedText(item: ItemBox): string {
  return JSON.stringify(item, (_key, value) => (value instanceof Map ? [...value] : (value ?? undefined)));
}

/** Null when the text holds no entry: one bad row never costs the others. */
export function itemFromStored(stored: string): ItemBox | null {
  let fields: Record<string, unknown>;
  try {
    fields = JSON.parse(stored);
  } catch {
    return null;
  }
  const text = (name: keyof ItemBox) => ofType<string>(fields[name], "string");
  const decimal = (name: keyof ItemBox) => ofType<number>(fields[name], "number");
  const whole = (name: keyof ItemBox) => (Number.isSafeInteger(fields[name]) ? (fields[name] as number) : null);
  const pairs = <V>(name: keyof ItemBox, type: "string" | "number") => {
    const value = fields[name];
    if (!Array.isArray(value)) return null;
    return new Map<string, V>(value.filter((pair) => typeof pair?.[0] === "string" && typeof pair[1] === type));
  };

  const id = text("id");
  const type = mediaTypes.find((name) => name === fields.type) as MediaType | undefined;
  if (id === null || type === undefined) return null;
  return ItemBox.make({
    id,
    title: text("title") ?? "",
    type,
    updatedAt: whole("updatedAt") ?? 0,
    overview: text("overview"),
    imageUrl: text("imageUrl"),
    idTmdb: whole("idTmdb"),
    year: whole("year"),
    genres: text("genres"),
    posterPath: text("posterPath"),
    voteAverage: decimal("voteAverage"),
    releaseDate: text("releaseDate"),
    originalTitle: text("originalTitle"),
    backdropPath: text("backdropPath"),
    idProvPairsSlug: text("idProvPairsSlug") ?? "{}",
    idSite: text("idSite"),
    season: whole("season"),
    episode: whole("episode"),
    dataInfoExtra: pairs("dataInfoExtra", "string"),
    dataExtra: pairs("dataExtra", "string"),
    headersImg: pairs("headersImg", "string"),
    dataIntExtra: pairs("dataIntExtra", "number"),
    optionsMovieEnc: text("optionsMovieEnc"),
    lastUpdateEpisode: text("lastUpdateEpisode"),
  });
}

function ofType<T>(value: unknown, type: "string" | "number"): T | null {
  return typeof value === type ? (value as T) : null;
}
