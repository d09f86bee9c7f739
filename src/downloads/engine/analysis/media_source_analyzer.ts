/*
 * Finds out whether a source is an HLS or DASH manifest or a plain file, and returns what it
 * offers for download. The steps end as soon as one gives an answer: a manifest from the shared
 * cache, the gate if a manifest is announced, a HEAD request if none is, and at last a fetch. A
 * manifest from the gate or the fetch is put in the cache first and analysed from the entry that
 * the cache returns, so these paths meet in one function. Plain files get a progressive analysis
 * with a single quality.
 */
import { type HttpClient, platform } from "../../../platform/index.ts";
import type { TarvixVideoFormat } from "../../../player_kit/sources/source_kinds.ts";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { dashStart } from "../../../shared/dash/dash_start.ts";
import { isHls } from "../../../shared/hls/hls_lines.ts";
import { log } from "../../../shared/log.ts";
import { probedFileExtension } from "../../../shared/probed_file_extension.ts";
import { webAddress } from "../../../shared/web_address.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { createLimitedFetch, type FetchedResource, lengthOf } from "./fetch_limited.ts";
import { analyzeHls } from "./hls_analysis.ts";
import {
  externalSubtitleTracks,
  type MediaAnalysis,
  progressiveAnalysis,
  type SourceDescription,
} from "./media_analysis.ts";
import {
  type ManifestRequest,
  type SharedManifestEntry,
  type SharedMediaManifestCache,
  type SharedMediaManifestKind,
  sharedManifests,
} from "./shared_manifest_cache.ts";

export interface AnalysedSource {
  readonly url: string;
  readonly subtitles: readonly TarvixSubtitlesSource[];
  /** A hint; null when nothing is known. */
  readonly videoFormat: TarvixVideoFormat | null;
  readonly headers: Readonly<Record<string, string>>;
  readonly skipSsl: boolean;
  readonly title: string | null;
}

/** Looks whether a source delivers what it should. */
export interface SourceGate {
  /**
   * "failed" ends the analysis with `reason` as the message; the other states let it go on. A
   * manifest that was read on the way is handed over, so that it needn't be fetched again.
   */
  runPreflight(source: {
    readonly url: string;
    readonly headers: ReadonlyMap<string, string>;
    readonly videoFormat: TarvixVideoFormat | null;
    readonly videoExtension: string | null;
    readonly mediaMode: boolean;
    readonly sourceType: "network";
    readonly skipSsl: boolean;
    readonly signal: AbortSignal;
  }): Promise<{
    readonly state: "verified" | "skipped" | "failed" | "cancelled";
    readonly reason: string | null;
    readonly manifest: Pick<FetchedResource, "text" | "url" | "contentType"> | null;
  }>;
}

/**
 * Adds the gate to the typed registry of services by declaration merging; this has no effect at
 * run time.
 */
declare module "../../../services/registry.ts" {
  interface Services {
    downloadSourceGate: SourceGate;
  }
}

export interface AnalyzerServices {
  readonly http: HttpClient;
  readonly cache: SharedMediaManifestCache;
  /** Null: sources are simply fetched. */
  readonly gate: SourceGate | null;
}

/**
 * For each request. `createLimitedFetch` also ends a whole answer after three times the receive
 * timeout, here 120 seconds.
 */
const times = { connectTimeoutMs: 20_000, receiveTimeoutMs: 40_000 };
/**
 * Expects a path in lower case and without a query.
 */
const fileExtension = /\.(mp4|mkv|webm|mov|m4v|avi|mp3|m4a|aac|flac|ogg|wav)$/;

/** Finds out what a source has to download. */
export class MediaSourceAnalyzer {
  readonly #http: HttpClient;
  readonly #cache: SharedMediaManifestCache;
  readonly #gate: SourceGate | null;

  /**
   * `platform()` is called just when `http` is left out, so a given client needs no platform here.
   */
  constructor({
    http = platform().createHttpClient(),
    cache = sharedManifests,
    gate = null,
  }: Partial<AnalyzerServices> = {}) {
    this.#http = http;
    this.#cache = cache;
    this.#gate = gate;
  }

  /** Fails with an `UnsupportedMediaSourceException`. */
  async analyzeSource(given: AnalysedSource): Promise<MediaAnalysis> {
    const address = webAddress(given.url.trim());
    if (!address) {
      throw new UnsupportedMediaSourceException(
        "La descarga web necesita una URL HTTP o HTTPS.",
        "A web download needs an HTTP or HTTPS address.",
      );
    }
    // The parsed address replaces the given one, so the cache, the gate and the requests work with
    // the same text.
    const source = { ...given, url: address.href };
    const description: SourceDescription = {
      source: source.url,
      title: given.title,
      headers: given.headers,
      mimeType: null,
      externalSubtitles: externalSubtitleTracks(given.subtitles),
    };
    const path = address.pathname.toLowerCase();
    // What points to HLS goes before what points to DASH: with the hint "dash" and the path
    // "/a.m3u8" the result is "hls".
    const announced =
      given.videoFormat === "hls" || /\.m3u8?$/.test(path)
        ? "hls"
        : given.videoFormat === "dash" || path.endsWith(".mpd")
          ? "dash"
          : null;
    // The gate is asked just for announced manifests that the cache doesn't have. If that gives no
    // manifest either, the analysis goes on to the fetch below.
    const known = this.#cache.getSharedManifest(source) ?? (announced && (await this.#askGate(source, announced)));
    if (known) {
      log(
        `[MediaAnalysis] Reutilizando manifiesto ${known.kind} de ${known.manifest.length} caracteres para descarga.`,
      );
      return analyzeCachedManifest(known, description);
    }
    // An announced manifest skips the HEAD request, as its text is needed anyway.
    const file = announced ? null : await this.#askForFile(source, fileExtension.test(path));
    return file
      ? progressiveAnalysis({ ...description, mimeType: file.mimeType }, file.length)
      : this.#fetch(source, description, announced);
  }

  /**
   * Null when there is no manifest from the gate or in the cache; the caller then fetches it.
   * Without a gate just the cache is looked at.
   */
  async #askGate(source: AnalysedSource, kind: SharedMediaManifestKind): Promise<SharedManifestEntry | null> {
    const { url, headers, skipSsl } = source;
    const verdict = await this.#gate?.runPreflight({
      url,
      headers: new Map(Object.entries(headers)),
      videoFormat: kind,
      videoExtension: null,
      mediaMode: false,
      sourceType: "network",
      skipSsl,
      signal: new AbortController().signal,
    });
    if (verdict?.state === "failed") {
      throw new UnsupportedMediaSourceException(
        verdict.reason ?? "La fuente multimedia no está disponible.",
        verdict.reason ?? "The media source is not available.",
      );
    }
    const manifest = verdict?.manifest;
    // The text decides the kind, not the one asked for. Without a manifest the cache is looked at
    // once more, as an entry may have come in while the gate was at work.
    return manifest
      ? this.#keep(source, isHls(manifest.text) ? "hls" : "dash", manifest)
      : this.#cache.getSharedManifest(source);
  }

  /** Null when it may be something else than a plain file. */
  async #askForFile(
    { url, headers }: AnalysedSource,
    isNamedSo: boolean,
  ): Promise<{ readonly length: number | null; readonly mimeType: string | null } | null> {
    try {
      const answer = await this.#http.request({
        url,
        method: "HEAD",
        headers: { ...headers, "Accept-Encoding": "identity" },
        ...times,
      });
      await answer.body.cancel();
      if (answer.status < 200 || answer.status > 399) return null;
      const mimeType = answer.headers["content-type"] ?? null;
      // A known extension is enough, whatever the content type. Playlists can be sent as
      // audio/mpegurl, which would pass for a sound without the last test.
      const isFile = isNamedSo || (/^(video|audio)\//i.test(mimeType ?? "") && !/mpegurl/i.test(mimeType ?? ""));
      return isFile ? { length: lengthOf(answer.headers["content-length"]), mimeType } : null;
    } catch {
      // Some servers answer no such question
      return null;
    }
  }

  async #fetch(
    source: AnalysedSource,
    description: SourceDescription,
    announced: SharedMediaManifestKind | null,
  ): Promise<MediaAnalysis> {
    const fetchLimited = createLimitedFetch(this.#http, times);
    // With nothing announced, the first 64 KiB are asked for to tell the kind, so that a large
    // video needn't be read up to the limit. A server may ignore the range and send everything;
    // `isPart` tells.
    let found = await fetchLimited(source.url, source.headers, announced ? undefined : "bytes=0-65535");
    const kind = manifestKind(found, announced);
    if (!kind) return progressiveAnalysis({ ...description, mimeType: found.contentType }, found.contentLength);
    // The rest of a manifest belongs to it
    if (found.isPart) found = await fetchLimited(source.url, source.headers);
    // A manifest cut at the limit would lack its end, so it fails instead of being read in part.
    if (found.overLimit) {
      const name = kind.toUpperCase();
      throw new UnsupportedMediaSourceException(
        `El manifiesto ${name} excede el límite seguro de 8 MiB.`,
        `The ${name} manifest is beyond the safe size of 8 MiB.`,
      );
    }
    if (kind === "hls") {
      log(`[MediaDownload] Inspeccionando HLS: bytes=${found.bytes.length}, chars=${found.text.length}`);
    }
    return analyzeCachedManifest(this.#keep(source, kind, found), description);
  }

  /**
   * The address after redirects is stored with the text, so that a later hit in the cache is
   * analysed like a fresh fetch.
   */
  #keep(
    request: ManifestRequest,
    kind: SharedMediaManifestKind,
    { url, text, contentType }: Pick<FetchedResource, "url" | "text" | "contentType">,
  ): SharedManifestEntry {
    return this.#cache.putSharedManifest(request, { finalUrl: url, manifest: text, kind, contentType });
  }
}

/** By what the text is; by what was said about it only when it isn't a known kind of file. */
function manifestKind(
  found: FetchedResource,
  announced: SharedMediaManifestKind | null,
): SharedMediaManifestKind | null {
  // The text goes before every hint: a playlist sent as video/mp4 is still "hls".
  if (isHls(found.text)) return "hls";
  if (dashStart(found.text)) return "dash";
  const type = (found.contentType ?? "").toLowerCase();
  // When nothing was announced, bytes of a known kind of file outweigh a content type that speaks
  // of a manifest.
  if (announced || probedFileExtension(found) === null) {
    if (announced === "hls" || type.includes("mpegurl")) return "hls";
    if (announced === "dash" || type.includes("dash+xml")) return "dash";
  }
  return null;
}

async function analyzeCachedManifest(
  { finalUrl, manifest, kind, contentType }: SharedManifestEntry,
  description: SourceDescription,
): Promise<MediaAnalysis> {
  // The address after redirects becomes the source, since relative addresses in an HLS playlist
  // are resolved against it.
  const about = { ...description, source: finalUrl, mimeType: contentType };
  if (kind === "hls") return analyzeHls(about, manifest);
  // Its parser is loaded only when it is needed
  const { analyzeDashManifest } = await import("./dash/dash_analysis.ts");
  return analyzeDashManifest(about, manifest);
}
