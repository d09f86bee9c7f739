/*
 * Asks the core for a torrent's contents by a download job with an empty output folder, and
 * answers the first metadata signal with its request id. An error, a timeout, an abort or a failed
 * preparation rejects the same promise, and the first to settle it wins.
 */
import { send, signalStream } from "../../core_bridge/index.ts";
import type { TarvixTorrentMetadata } from "../../shared/torrent_status.ts";
import { nextJobRequest, sendJob, workFolderOf } from "./background_download.ts";
import { torrentMetadata } from "./status_models.ts";
import { metadataOptions } from "./stream_options.ts";
import { resolveRemoteTorrentFile, torrentStorageKey } from "./torrent_sources.ts";

/** What a torrent holds, through a download without files: a film that streams meanwhile goes on. */
export async function readTorrentMetadata(
  source: string,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<TarvixTorrentMetadata> {
  if (source.trim() === "") throw new SyntaxError("A torrent source is required.");
  // An already aborted signal fires no further event, so it has to be checked up front.
  signal?.throwIfAborted();
  const requestId = nextJobRequest();
  const jobId = `metadata_${requestId}`;
  const found = Promise.withResolvers<TarvixTorrentMetadata>();
  // Added before the job is sent, so a fast answer isn't lost.
  const stops = [
    signalStream("TorrentMetadataSignal").listen((metadata) => {
      if (metadata.id === requestId) found.resolve(torrentMetadata(metadata));
    }),
    signalStream("TorrentErrorSignal").listen(({ id, message }) => {
      if (id === requestId) found.reject(new Error(message));
    }),
  ];
  const leave = () => found.reject(signal?.reason);
  signal?.addEventListener("abort", leave);
  const timer =
    timeoutMs > 0 &&
    setTimeout(() => found.reject(new Error("Timed out while resolving torrent metadata.")), timeoutMs);
  let isOver = false;
  const begin = async () => {
    const { initialBuffer } = metadataOptions;
    const storageKey = await torrentStorageKey(source);
    const reference = await resolveRemoteTorrentFile(source, { storageKey, initialBuffer, timeoutMs });
    const workDir = await workFolderOf(jobId);
    // Preparing may outlast a timeout or an abort. A job sent after the stop below would have
    // nobody left to end it.
    if (!isOver) sendJob({ ...metadataOptions, jobId, requestId, source: reference, workDir, outputDir: "" });
  };
  begin().catch(found.reject);
  try {
    return await found.promise;
  } finally {
    isOver = true;
    signal?.removeEventListener("abort", leave);
    if (timer) clearTimeout(timer);
    for (const stop of stops) stop();
    send("StopBackgroundTorrentDownloadSignal", { jobId });
  }
}
