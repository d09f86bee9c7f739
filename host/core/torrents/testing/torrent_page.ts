/*
 * Plays the part of a page in front of the torrent handlers: it calls them with complete requests
 * and reads what they answer from the client's growing list. The start methods return an id at
 * once; `stream` and `download` build on them and wait through `next`, which polls that list.
 * Streams, stops and downloads draw their ids from one counter, so a number alone tells whose
 * answer it is, and the latest number decides which error breaks off a wait.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { FromCore } from "../../../../src/shared/messages/index.ts";
import { type JobClient, jobClient } from "../../testing/job_client.ts";
import type { Torrents } from "../index.ts";
import type { TorrentAnswers, TorrentRequests } from "../messages.ts";

const mebibyte = 1024 * 1024;

/** A page that streams and downloads torrents, for tests and measurements. */
export class TorrentPage {
  readonly client: JobClient<keyof TorrentRequests>;
  readonly #torrents: Torrents;
  readonly #folder: string;
  #lastId = 0;

  constructor(torrents: Torrents, folder: string) {
    this.#torrents = torrents;
    this.#folder = folder;
    this.client = jobClient(torrents.handlers);
  }

  /** Answers the id. */
  startStream(source: string, more: Partial<TorrentRequests["StartTorrentSignal"]> = {}): number {
    const sessionId = ++this.#lastId;
    // Streams share this cache folder unless `more` names another, so a second stream of a torrent
    // finds the pieces that the first one left.
    const cacheDir = join(this.#folder, "cache", "btih_one");
    mkdirSync(cacheDir, { recursive: true });
    const start = {
      sessionId,
      source,
      cacheDir,
      completeDir: "",
      safFd: -1,
      safDocumentUri: "",
      fileIndex: -1,
      maxCache: BigInt(250 * mebibyte),
      maxTotalCache: BigInt(1024 * mebibyte),
      minFreeSpace: 0n,
      initialBuffer: BigInt(8 * mebibyte),
      lookAhead: BigInt(192 * mebibyte),
      resumePositionMs: 0n,
      durationMs: 0n,
      persistentCache: true,
      clearCacheOnStop: false,
      completeDownload: false,
      discoverExternalSubtitles: false,
      ...more,
    };
    void this.#torrents.handlers.StartTorrentSignal(start, this.client.connection);
    return sessionId;
  }

  /** Ends when the address of the stream is there. */
  async stream(source: string, more: Partial<TorrentRequests["StartTorrentSignal"]> = {}): Promise<string> {
    const id = this.startStream(source, more);
    const { streamUrl } = await this.next("TorrentStatusSignal", (status) => {
      return status.sessionId === id && status.state === "ready";
    });
    return streamUrl;
  }

  async stopStream(): Promise<void> {
    // A stop takes an id of its own, so its confirmation can't be mistaken for that of an earlier
    // stop. From here on, errors of the stream before it no longer fail a wait.
    const sessionId = ++this.#lastId;
    const stop = { sessionId, positionMs: 0n, durationMs: 0n };
    void this.#torrents.handlers.StopTorrentSignal(stop, this.client.connection);
    await this.next("TorrentStatusSignal", (status) => status.sessionId === sessionId && status.state === "stopped");
  }

  startDownload(
    source: string,
    fileIndexes: number[],
    more: Partial<TorrentRequests["StartBackgroundTorrentDownloadSignal"]> = {},
  ): number {
    const requestId = ++this.#lastId;
    // The lists for the chosen folders get one entry for each file: [0, 2] gives [-1, -1] and ["",
    // ""]. A `more` that replaces one of them should keep that length. The work folder follows
    // `more.jobId`, so naming another job is enough to keep two apart.
    const start = {
      jobId: "job",
      requestId,
      source,
      workDir: join(this.#folder, "cache", "background_jobs", more.jobId ?? "job"),
      outputDir: join(this.#folder, "downloads"),
      safFd: -1,
      safDocumentUri: "",
      firstFileIndex: fileIndexes[0] ?? 0,
      fileIndexes,
      safFds: fileIndexes.map(() => -1),
      safDocumentUris: fileIndexes.map(() => ""),
      maxCache: 0n,
      maxTotalCache: 0n,
      minFreeSpace: 0n,
      initialBuffer: 1n,
      lookAhead: 1n,
      flagA: true,
      flagB: false,
      ...more,
    };
    void this.#torrents.handlers.StartBackgroundTorrentDownloadSignal(start, this.client.connection);
    return requestId;
  }

  stopDownload(jobId = "job"): void {
    void this.#torrents.handlers.StopBackgroundTorrentDownloadSignal({ jobId }, this.client.connection);
  }

  /** Ends when all files are there. */
  async download(
    source: string,
    fileIndexes: number[],
    more: Partial<TorrentRequests["StartBackgroundTorrentDownloadSignal"]> = {},
  ): Promise<string[]> {
    const id = this.startDownload(source, fileIndexes, more);
    // The waits run side by side and each reads the list from its beginning, so files may be
    // completed in any order. The paths still come back in the order of `fileIndexes`.
    const done = await Promise.all(
      fileIndexes.map((index) =>
        this.next("TorrentDownloadStatusSignal", (status) => {
          return status.id === id && status.fileIndex === index && status.state === "complete";
        }),
      ),
    );
    return done.map(({ path }) => path);
  }

  /** The first such answer, also among those that came already. An error that nobody asked for fails the wait. */
  async next<K extends keyof TorrentAnswers>(
    name: K,
    isMeant: (message: TorrentAnswers[K]) => boolean = () => true,
  ): Promise<TorrentAnswers[K]> {
    // `read` outlives the pauses, so one wait looks at each answer once, while a new wait begins
    // at 0 again and may find an old answer. Tests tell them apart by id or empty the list first,
    // though not during a wait, as `read` would then point past new answers. Nothing here ends the
    // wait if no answer comes.
    for (let read = 0; ; ) {
      const { answers } = this.client;
      for (; read < answers.length; read++) {
        const answer = answers[read]!;
        if (answer.name === name && isMeant(answer.message as TorrentAnswers[K])) {
          return answer.message as TorrentAnswers[K];
        }
        // Whoever waits for errors gets them as answers, even when `isMeant` turns one down. In
        // other waits, only an error with the latest id is thrown; those of earlier requests are
        // passed over.
        if (answer.name === "TorrentErrorSignal" && name !== answer.name) {
          const { id, message } = answer.message as FromCore["TorrentErrorSignal"];
          if (id === this.#lastId) throw new Error(message);
        }
      }
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
  }
}
