import type { QualityLimit } from "../media_engine/medium.ts";

export type SourceOptions = {
  /** Null: found out. */
  format: "hls" | null;
  /** How much is there before the film counts as ready to go on. */
  cachingMs: number;
  /** How much of a stream is fetched ahead; undefined: as usual. */
  bufferMs: number | undefined;
  limit: QualityLimit;
};

const usualCachingMs = 1000;

/** What the media options of a source ask for; those that change nothing here are left out. */
export function readSourceOptions(options: readonly string[]): SourceOptions {
  const given = new Map(options.map((option) => option.slice(1).split("=") as [string, string]));
  const number = (name: string) => Number.parseInt(given.get(name) ?? "", 10) || null;
  const caching = number("live-caching") ?? number("file-caching") ?? number("network-caching");
  return {
    format: given.get("tarvix-http-proxy") === "hls" ? "hls" : null,
    cachingMs: caching ?? usualCachingMs,
    bufferMs: number("adaptive-maxbuffer") ?? undefined,
    limit: {
      width: number("tarvix-hls-variant-width") ?? number("adaptive-maxwidth"),
      height: number("tarvix-hls-variant-height") ?? number("adaptive-maxheight"),
      bitrate: number("tarvix-hls-variant-bitrate"),
    },
  };
}
