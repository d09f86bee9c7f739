/*
 * Downloads chosen files of a torrent through the native core and turns its scattered reports into
 * one promise. The source is resolved and the folders or documents are prepared first; only then
 * does a job send the start message. Reports are matched to the job by its request id, passed on
 * to the caller's callbacks and collected per file. The promise resolves when every file is
 * complete and rejects at the first failure, and the listeners last just as long as that takes.
 */
import { send, signalStream } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { errorText } from "../../shared/log.ts";
import type { FromCore } from "../../shared/messages/index.ts";
import type {
  TarvixTorrentDownloadStatus,
  TarvixTorrentFile,
  TarvixTorrentPeerStats,
} from "../../shared/torrent_status.ts";
import { type DownloadDirectories, finalizeSafDownload, type SafDownloadTarget } from "./complete_copy.ts";
import { makeDownloadFolder } from "./download_place.ts";
import { torrentPeerStats } from "./status_models.ts";
import { toUnsigned } from "./stream_options.ts";
import { jobsName, torrentCacheDirectory } from "./torrent_cache.ts";
import { resolveRemoteTorrentFile, torrentStorageKey } from "./torrent_sources.ts";

/** Sizes in bytes, times in milliseconds. */
export interface BackgroundDownload {
  readonly jobId: string;
  readonly source: string;
  /** Null: the one in the settings. */
  readonly downloadDirectory: string | null;
  readonly folderName: string;
  readonly files: readonly TarvixTorrentFile[];
  readonly initialBuffer: number;
  readonly lookAhead: number;
  readonly maxCache: number;
  readonly maxTotalCache: number;
  readonly minFreeSpace: number;
  readonly metadataTimeout: number;
  /** When it is aborted before the download has begun, that never begins. */
  readonly signal?: AbortSignal;
  onStatus(fileIndex: number, status: TarvixTorrentDownloadStatus): void;
  onPeerStats(stats: TarvixTorrentPeerStats): void;
}

/** Apart from those of streams. */
let lastRequest = 2 ** 40;
export const nextJobRequest = () => ++lastRequest;

/** The name of a job's work folder. */
export function sanitizeJobName(jobId: string): string {
  // Each run of other characters becomes one underscore, and so do leading dots, so that no id can
  // name a parent folder: "../a b" first becomes ".._a_b" and then "__a_b".
  return jobId.replace(/[^A-Za-z0-9._-]+/g, "_").replace(/^\.+/, "_");
}

export async function workFolderOf(jobId: string): Promise<string> {
  return `${await torrentCacheDirectory()}/${jobsName}/${sanitizeJobName(jobId)}`;
}

/** The status of each file, once all are complete. */
export async function downloadInBackground(
  download: BackgroundDownload,
  directories: DownloadDirectories,
): Promise<ReadonlyMap<number, TarvixTorrentDownloadStatus>> {
  const { jobId, source, folderName, initialBuffer, signal } = download;
  // Files with a negative index are dropped before the check, so a list of nothing else is refused
  // like an empty one.
  const files = download.files.filter(({ index }) => index >= 0);
  if (jobId.trim() === "" || files.length === 0) {
    throw new RangeError("A background job id and selected files are required.");
  }
  const storageKey = await torrentStorageKey(source);
  const timeoutMs = download.metadataTimeout;
  const reference = await resolveRemoteTorrentFile(source, { storageKey, initialBuffer, timeoutMs });
  const workDir = await workFolderOf(jobId);
  await platform().files.createFolder(workDir);

  const root = await directories.resolveDownloadDirectory(download.downloadDirectory);
  const targets = new Map<number, SafDownloadTarget>();
  // A plain folder takes all files under one path. Otherwise this stays empty, and each file gets
  // a document of its own below.
  const outputDir = directories.isSafStoragePath(root) ? "" : `${root}/${folderName}`;
  if (outputDir) await makeDownloadFolder(outputDir);
  else {
    for (const { index, name } of files) {
      const target = await directories.prepareSafDownloadTarget(root, folderName, name);
      if (!target) throw new Error(`Unable to prepare ${name} for download.`);
      targets.set(index, target);
    }
  }
  // The signal is looked at only here, after all the waiting above and before anything is sent.
  // Aborting later has no effect on the job.
  if (signal?.aborted) throw new Error("Background torrent download stopped");

  const job = new Job(download, files, targets);
  // The sending is handed over as a callback, because run has to be listening before the core can
  // answer.
  return job.run(() =>
    sendJob({ ...download, requestId: job.requestId, source: reference, workDir, outputDir }, files, targets),
  );
}

export interface JobStart
  extends Pick<
    BackgroundDownload,
    "jobId" | "source" | "initialBuffer" | "lookAhead" | "maxCache" | "maxTotalCache" | "minFreeSpace"
  > {
  readonly requestId: number;
  readonly workDir: string;
  /** Empty when documents take the files. */
  readonly outputDir: string;
}

/** Without files the native side only tells what the torrent holds. */
export function sendJob(
  start: JobStart,
  files: readonly TarvixTorrentFile[] = [],
  targets: ReadonlyMap<number, SafDownloadTarget> = new Map(),
): void {
  // Both lists keep the order of the files, so the same position in each belongs to the same file.
  // Files without a document get -1 and an empty string: two files in a plain folder give [-1, -1]
  // and ["", ""].
  const fds = files.map(({ index }) => targets.get(index)?.fd ?? -1);
  const documents = files.map(({ index }) => targets.get(index)?.documentUri ?? "");
  send("StartBackgroundTorrentDownloadSignal", {
    jobId: start.jobId,
    requestId: start.requestId,
    source: start.source,
    workDir: start.workDir,
    outputDir: start.outputDir,
    safFd: fds[0] ?? -1,
    safDocumentUri: documents[0] ?? "",
    firstFileIndex: files[0]?.index ?? -1,
    fileIndexes: files.map(({ index }) => index),
    safFds: fds,
    safDocumentUris: documents,
    maxCache: toUnsigned(start.maxCache),
    maxTotalCache: toUnsigned(start.maxTotalCache),
    minFreeSpace: toUnsigned(start.minFreeSpace),
    initialBuffer: toUnsigned(start.initialBuffer),
    lookAhead: toUnsigned(start.lookAhead),
    flagA: true,
    flagB: false,
  });
}

/** Turns the reports of one download into its outcome. */
class Job {
  readonly requestId = nextJobRequest();
  readonly #download: BackgroundDownload;
  readonly #files: readonly TarvixTorrentFile[];
  readonly #targets: ReadonlyMap<number, SafDownloadTarget>;
  /**
   * Indexes whose completion was taken up, perhaps with the renaming still under way; the results
   * hold a file only after that has succeeded.
   */
  readonly #finalised = new Set<number>();
  readonly #results = new Map<number, TarvixTorrentDownloadStatus>();
  readonly #outcome = Promise.withResolvers<ReadonlyMap<number, TarvixTorrentDownloadStatus>>();
  #isOver = false;

  constructor(
    download: BackgroundDownload,
    files: readonly TarvixTorrentFile[],
    targets: ReadonlyMap<number, SafDownloadTarget>,
  ) {
    this.#download = download;
    this.#files = files;
    this.#targets = targets;
  }

  async run(begin: () => void): Promise<ReadonlyMap<number, TarvixTorrentDownloadStatus>> {
    const stops = [
      signalStream("TorrentStatusSignal").listen((status) => {
        if (status.sessionId !== this.requestId) return;
        this.#download.onPeerStats({ ...torrentPeerStats(status), downloadSpeedBytes: 0 });
      }),
      signalStream("TorrentDownloadStatusSignal").listen((message) => {
        if (message.id === this.requestId && !this.#isOver) void this.#receive(message);
      }),
      signalStream("TorrentErrorSignal").listen(({ id, message }) => {
        if (id === this.requestId) this.#fail(message);
      }),
    ];
    try {
      begin();
      return await this.#outcome.promise;
    } finally {
      // Set also when sending throws. A report that is still waiting for its document to be
      // renamed sees this and tells the caller nothing more.
      this.#isOver = true;
      for (const stop of stops) stop();
    }
  }

  async #receive(message: FromCore["TorrentDownloadStatusSignal"]): Promise<void> {
    let { state, path } = message;
    const file = this.#fileOf(message);
    if (!file) {
      // A report that fits none of the files can still end the whole job, but only with these
      // failures; any other is dropped.
      if (state === "cacheInsufficientSpace" || state.startsWith("failed:")) this.#fail(state);
      return;
    }
    if (state === "complete") {
      if (this.#finalised.has(file.index)) return;
      // Marked before the wait below, so that a second "complete" arriving in the meantime doesn't
      // rename the document again.
      this.#finalised.add(file.index);
      const target = this.#targets.get(file.index);
      try {
        if (target) path = await finalizeSafDownload(target.documentUri, file.name);
      } catch (error) {
        // The changed state leads into the failure branch below, so a file that arrived whole but
        // couldn't be renamed fails the job.
        state = `failed: unable to finalize SAF download: ${errorText(error)}`;
      }
      // Another file may have failed, or the core reported an error, while the document was being
      // renamed.
      if (this.#isOver) return;
    }
    const status: TarvixTorrentDownloadStatus = {
      sourceUrl: this.#download.source,
      generation: this.requestId,
      state,
      downloadedBytes: Number(message.downloadedBytes),
      totalBytes: Number(message.totalBytes),
      path,
    };
    this.#download.onStatus(file.index, status);
    if (state === "complete") {
      this.#results.set(file.index, status);
      // The map holds one result per index, so the indexes of the files must differ for the sizes
      // to meet. With three files, the third completion resolves, after its status was passed on.
      if (this.#results.size === this.#files.length) this.#outcome.resolve(new Map(this.#results));
    } else if (state.startsWith("failed:") || state === "insufficientSpace" || state === "cacheInsufficientSpace") {
      this.#fail(state);
      send("StopBackgroundTorrentDownloadSignal", { jobId: this.#download.jobId });
    }
  }

  #fail(reason: string): void {
    // A promise settles once, so the first failure stands and later ones change nothing, nor does
    // a failure after success.
    this.#outcome.reject(new Error(reason));
  }

  /** By its index, else by its name. */
  #fileOf({ fileIndex, fileName }: FromCore["TorrentDownloadStatusSignal"]): TarvixTorrentFile | undefined {
    // Lets "Show\a.mkv" match "Show/a.mkv". Names count only when no file has the reported index.
    const plain = (name: string) => name.replaceAll("\\", "/");
    return (
      this.#files.find(({ index }) => index === fileIndex) ??
      this.#files.find(({ name }) => plain(name) === plain(fileName))
    );
  }
}
