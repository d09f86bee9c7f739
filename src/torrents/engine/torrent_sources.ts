import { PlatformError, platform } from "../../platform/index.ts";
import { findInfoSpan, isTorrentFileBytes } from "../../shared/bencode.ts";
import { digestOf } from "../../shared/bytes/digest_of.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { log } from "../../shared/log.ts";
import { noTorrentPeers, type TarvixTorrentProgress } from "../../shared/torrent_status.ts";
import { torrentCacheDirectory } from "./torrent_cache.ts";

const largestTorrentFile = 32 * 1024 * 1024;
const connectTimeoutMs = 15_000;
const longestDownloadMs = 40_000;
const browserHeaders = {
  "user-agent":
    "Mozilla/5.0 (Linux; Android 10; Mobile) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile Safari/537.36",
  accept: "application/x-bittorrent,*/*;q=0.8",
};

/** "btih_" and the hash in a magnet link; null when there is none. */
export function magnetIdentity(source: string): string | null {
  for (const value of URL.parse(source.trim())?.searchParams.getAll("xt") ?? []) {
    const hash = /^urn:btih:([a-z0-9]+)$/.exec(value.toLowerCase());
    if (hash) return `btih_${hash[1]}`;
  }
  return null;
}

/** Names everything that is kept of a torrent. */
export async function torrentStorageKey(source: string): Promise<string> {
  const identity = magnetIdentity(source);
  if (identity) return identity;
  const path = pathOfFileAddress(source);
  const { files } = platform();
  // What is no path at all is refused.
  const status = await files.status(path).catch(() => null);
  if (status?.kind !== "file") return `source_${digestOf("SHA-256", new TextEncoder().encode(source.trim()))}`;
  const bytes = await files.read(path);
  const info = findInfoSpan(bytes);
  return info ? `btih_${digestOf("SHA-1", bytes.subarray(...info))}` : `torrent_${digestOf("SHA-256", bytes)}`;
}

export interface RemoteTorrentOptions {
  readonly storageKey: string;
  /** Bytes, for the progress. */
  readonly initialBuffer: number;
  /** For each step of the download, at most 40 s; 0 is the same as none. */
  readonly timeoutMs: number;
  readonly onProgress?: ((progress: TarvixTorrentProgress) => void) | undefined;
}

/** The path of a .torrent file that stands at a web address, downloaded once; every other source as it is. */
export async function resolveRemoteTorrentFile(source: string, options: RemoteTorrentOptions): Promise<string> {
  const address = source.trim();
  if (!/^https?:$/.test(URL.parse(address)?.protocol ?? "")) return source;
  options.onProgress?.({
    state: "resolvingMetadata",
    progress: 0,
    initialBufferBytes: options.initialBuffer,
    fileName: "",
    ...noTorrentPeers,
  });
  const path = `${await torrentCacheDirectory()}/metadata_${options.storageKey}.torrent`;
  const { files } = platform();
  if (await files.status(path)) {
    const kept = await files.read(path).catch(() => null);
    if (kept && isTorrentFileBytes(kept)) return path;
    await files.remove(path).catch(() => {});
  }
  const { origin, pathname } = new URL(address);
  // The query may hold the user's key of the site.
  log(`Downloading remote torrent metadata: ${origin}${pathname}`);
  const bytes = await download(address, options.timeoutMs);
  if (!isTorrentFileBytes(bytes)) {
    throw new SyntaxError("The remote source did not return a valid bencoded torrent file.");
  }
  await files.write(path, bytes, { flush: true });
  log(`Remote torrent metadata ready (${bytes.length} bytes).`);
  return path;
}

async function download(address: string, timeoutMs: number): Promise<Uint8Array> {
  const receiveTimeoutMs = timeoutMs > 0 && timeoutMs < longestDownloadMs ? timeoutMs : longestDownloadMs;
  const tooLarge = "Remote torrent metadata is unexpectedly large.";
  try {
    const answer = await platform().createHttpClient().request({
      url: address,
      headers: browserHeaders,
      connectTimeoutMs,
      receiveTimeoutMs,
      maxBytes: largestTorrentFile,
    });
    if (answer.status < 200 || answer.status > 299) {
      await answer.body.cancel();
      throw new Error(`Torrent metadata request returned HTTP ${answer.status}`);
    }
    return await answer.bytes();
  } catch (error) {
    if (!(error instanceof PlatformError)) throw error;
    if (error.code === "too_large") throw new SyntaxError(tooLarge);
    if (error.code === "timeout") throw new Error(`Timed out downloading torrent metadata from ${address}.`);
    throw error;
  }
}

/** With the `knownKey` of its storage there is nothing to wait for: some browsers copy only at the tap itself. */
export async function buildMagnetLink(source: string, displayName: string, knownKey = ""): Promise<string> {
  const address = source.trim();
  if (/^magnet:/i.test(address)) return address;
  let key = knownKey.startsWith("btih_") ? knownKey : await torrentStorageKey(address);
  if (!key.startsWith("btih_") && /^https?:/i.test(address)) {
    const options = { storageKey: key, initialBuffer: 1_048_576, timeoutMs: longestDownloadMs };
    key = await torrentStorageKey(await resolveRemoteTorrentFile(address, options));
  }
  const [, hash] = /^btih_(.+)$/.exec(key) ?? [];
  if (!hash) throw new Error("The torrent info hash is not available.");
  const name = displayName.trim();
  const query = new URLSearchParams({ xt: `urn:btih:${hash}`, ...(name && { dn: name }) });
  // As most programs write it
  return `magnet:?${query}`.replaceAll("%7E", "~").replaceAll("*", "%2A");
}
