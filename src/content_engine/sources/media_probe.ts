import type { HttpClient } from "../../platform/index.ts";
import { largestManifest } from "../../player_kit/manifest/download_manifest.ts";
import type { TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import { dashStart } from "../../shared/dash/dash_start.ts";
import { isHls } from "../../shared/hls/hls_lines.ts";
import { readHls } from "../../shared/hls/read_hls.ts";
import { type ProbedAnswer, probedFileExtension } from "../../shared/probed_file_extension.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";

/** Enough to tell what it is. */
const sniffedBytes = 512;

export interface ProbedSource {
  readonly url: string;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly videoExtension: string | null;
  /** Look at the medium itself, not only at its manifest. */
  readonly mediaMode: boolean;
  /** What can't be recognised counts as a failure. */
  readonly strict: boolean;
}

export interface ProbedManifest {
  readonly text: string;
  /** After redirects. */
  readonly url: string;
  readonly contentType: string | null;
}

export interface ProbeLimits {
  /** Milliseconds for the first request. */
  readonly request: number;
  /** Milliseconds for each further one, to the media behind a manifest. */
  readonly media: number;
}

/** The source doesn't deliver what it should; the message tells the viewer why. */
export class UnusableSource extends ExplainedError {}

const pageText = () => pick("La fuente lleva a una página web.", "The source leads to a web page.");
const emptyText = () => pick("La fuente no entrega ningún video.", "The source delivers no video.");

/** Whether it was recognised. Fails when it can't be had or isn't what it should be. */
export async function probeSource(
  http: HttpClient,
  source: ProbedSource,
  limits: ProbeLimits,
): Promise<{ readonly isKnown: boolean; readonly manifest: ProbedManifest | null }> {
  const isAnnounced = announcesManifest(source);
  if (!source.mediaMode && !isAnnounced) return { isKnown: false, manifest: null };
  const answer = await fetchStart(http, source.url, source.headers, limits.request);
  const text = textOf(answer.bytes);
  if (isManifest(text)) {
    const manifest = { text, url: answer.url, contentType: answer.contentType };
    if (source.mediaMode && isHls(text)) await probeStream(http, source, manifest, limits.media);
    return { isKnown: true, manifest };
  }
  if (isAnnounced) throw new UnusableSource(emptyText());
  const isPage = answer.contentType?.startsWith("text/html") || /^\s*<(!doctype|html|head|body)\b/i.test(text);
  if (isPage) throw new UnusableSource(pageText());
  const isKnown = probedFileExtension(answer) !== null;
  if (!isKnown && source.strict) throw new UnusableSource(emptyText());
  return { isKnown, manifest: null };
}

function isManifest(text: string): boolean {
  return isHls(text) || dashStart(text) !== null;
}

function announcesManifest({ url, videoFormat, videoExtension }: ProbedSource): boolean {
  const names = [URL.parse(url)?.pathname ?? "", `.${videoExtension}`];
  return videoFormat === "hls" || videoFormat === "dash" || names.some((name) => /\.(m3u8|mpd)$/i.test(name));
}

/** The first piece of the first quality has to be there. */
async function probeStream(
  http: HttpClient,
  { headers }: ProbedSource,
  manifest: ProbedManifest,
  limitMs: number,
): Promise<void> {
  let playlist = readHls(manifest.text, manifest.url);
  const [variant] = playlist.variants;
  if (variant) {
    const answer = await fetchStart(http, addressOf(variant), headers, limitMs);
    playlist = readHls(textOf(answer.bytes), answer.url);
  }
  const piece = await fetchStart(http, addressOf(playlist.segments[0]), headers, limitMs);
  if (piece.bytes.length === 0) throw new UnusableSource(emptyText());
}

function addressOf(named: { readonly url: string | null } | undefined): string {
  if (!named?.url) throw new UnusableSource(emptyText());
  return named.url;
}

/** A manifest comes as a whole. */
async function fetchStart(
  http: HttpClient,
  url: string,
  headers: ReadonlyMap<string, string> | null,
  limitMs: number,
): Promise<ProbedAnswer> {
  const answer = await http.request({
    url,
    headers: Object.fromEntries(headers ?? []),
    signal: AbortSignal.timeout(limitMs),
  });
  if (answer.status >= 400) {
    await answer.body.cancel();
    throw new UnusableSource(`HTTP ${answer.status}`);
  }
  const parts: Uint8Array[] = [];
  let length = 0;
  let most = sniffedBytes;
  for await (const part of answer.body) {
    parts.push(part);
    length += part.length;
    if (most === sniffedBytes && isManifest(textOf(joined(parts).subarray(0, sniffedBytes)))) {
      most = largestManifest;
    }
    if (length >= most) break;
  }
  return { url: answer.url, contentType: answer.headers["content-type"] ?? null, bytes: joined(parts) };
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

function textOf(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}
