import { isJsonObject } from "../../shared/json/ordered_json.ts";

export type TarvixSubtitlesSourceType = "file" | "network" | "memory" | "lines" | "none";

/** One choice among the subtitles of a medium. */
export interface TarvixSubtitlesSource {
  readonly type: TarvixSubtitlesSourceType;
  readonly name: string | null;
  /** Paths or addresses; of a memory source, where its text came from. */
  readonly urls: readonly string[] | null;
  readonly content: string | null;
  readonly selectedByDefault: boolean;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly language: string | null;
}

/** From the list that comes with an option. Only addresses on the network are taken; the rest is passed over. */
export function subtitleSourcesFromMaps(
  maps: readonly unknown[] | null,
  headers: ReadonlyMap<string, string> | null,
): TarvixSubtitlesSource[] {
  return (maps ?? []).flatMap((map) => {
    if (!isJsonObject(map) || typeof map.label !== "string" || typeof map.file !== "string") return [];
    const url = URL.parse(map.file.trim());
    if (!url || !/^https?:$/.test(url.protocol) || !url.hostname) return [];
    return [
      {
        type: "network" as const,
        name: map.label,
        urls: [url.href],
        content: null,
        selectedByDefault: map.isDefault === true,
        headers,
        language: typeof map.language === "string" && map.language ? map.language : null,
      },
    ];
  });
}
