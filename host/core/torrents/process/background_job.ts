import { join } from "node:path";
import { errorText } from "../../../../src/shared/log.ts";
import { aborted } from "../../../aborted.ts";
import type { DownloadTurns } from "../../../web/download_turns.ts";
import type { TorrentRequests } from "../messages.ts";
import { type CopyReport, keepWhole, ReportedFailure } from "./keep_whole.ts";
import { PieceFolder } from "./piece_folder.ts";
import type { Shelf } from "./piece_store.ts";
import type { Send } from "./stream_session.ts";
import type { Swarm } from "./swarm.ts";
import { metadataOf, piecesOf } from "./torrent_contents.ts";

type Start = TorrentRequests["StartBackgroundTorrentDownloadSignal"];

interface JobTools {
  readonly swarm: Swarm;
  readonly send: Send;
  readonly turns: DownloadTurns;
  /** The same task's last run, which has to end first. */
  readonly before?: Promise<void> | undefined;
}

const peersMs = 1000;

/** Chosen files of a torrent that are fetched whole while nobody waits for them. Without any it only tells what is there. */
export class BackgroundJob {
  readonly #start: Start;
  readonly #send: Send;
  readonly #stopped = new AbortController();
  readonly #running: Promise<void>;

  constructor(start: Start, tools: JobTools) {
    const { send } = tools;
    this.#start = start;
    this.#send = send;
    this.#running = this.#run(tools).catch((error) => {
      if (error instanceof ReportedFailure) return;
      const message = this.#stopped.signal.aborted ? "Background torrent download stopped" : errorText(error);
      send("TorrentErrorSignal", { id: start.requestId, message });
    });
  }

  /** Ends when nothing of it runs any more. What has come stays for the next time. */
  async stop(): Promise<void> {
    this.#stopped.abort();
    await this.#running;
  }

  get done(): Promise<void> {
    return this.#running;
  }

  async #run({ swarm, turns, before }: JobTools): Promise<void> {
    await before;
    const { source, fileIndexes, outputDir, workDir, minFreeSpace, requestId, safDocumentUris } = this.#start;
    const { signal } = this.#stopped;
    const { shared, release } = await swarm.use(source);
    const timer = setInterval(() => {
      const more = { progress: 0, streamUrl: "", fileName: "", ...shared.peers };
      this.#send("TorrentStatusSignal", { sessionId: requestId, state: "peerStats", ...more });
    }, peersMs);
    const report = ({ file, state, downloadedBytes, totalBytes, path }: CopyReport) =>
      this.#send("TorrentDownloadStatusSignal", {
        id: requestId,
        fileIndex: file.index,
        state,
        downloadedBytes: BigInt(downloadedBytes),
        totalBytes: BigInt(totalBytes),
        path: safDocumentUris[fileIndexes.indexOf(file.index)] || path,
        fileName: file.path,
      });
    let shelf: Shelf | null = null;
    try {
      const contents = await Promise.race([aborted(signal), shared.contents]);
      this.#send("TorrentMetadataSignal", metadataOf(requestId, contents));
      const chosen = fileIndexes.map((fileIndex) => {
        const file = contents.files[fileIndex];
        if (!file) throw new Error("The torrent has no such file.");
        return file;
      });
      // Tasks from before padding was hidden have it among their files
      for (const file of chosen.filter(({ isPadding }) => isPadding)) {
        report({ file, state: "complete", downloadedBytes: file.length, totalBytes: file.length, path: "" });
      }
      const files = chosen.filter(({ isPadding }) => !isPadding);
      if (files.length === 0) return;
      const ranges = files.map((file) => piecesOf(contents, file));
      const failure = new AbortController();
      // Pieces at the edge of a chosen file belong to others too, and can only be checked whole, also next time.
      shelf = {
        folder: new PieceFolder(join(workDir, "pieces")),
        takes: (index) => ranges.some(({ from, to }) => index >= from && index <= to),
        fail: (error) => failure.abort(error),
      };
      await shared.addShelf(shelf);
      await keepWhole(shared, {
        files,
        folder: outputDir,
        minFreeSpace: Number(minFreeSpace),
        turns,
        signal: AbortSignal.any([signal, failure.signal]),
        report,
      });
    } finally {
      clearInterval(timer);
      if (shelf) shared.removeShelf(shelf);
      await release();
    }
  }
}
