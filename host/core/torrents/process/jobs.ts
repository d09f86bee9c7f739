/*
 * Routes what pages ask for to the one stream or to background downloads, and sends answers back
 * under the page's number. Starts and stops of the stream wait in one promise chain, while
 * downloads run side by side, found by their job id. Counts of readers decide whether a stream
 * outlives its page.
 */
import type { DownloadTurns } from "../../../web/download_turns.ts";
import type { FromTorrents, TorrentAnswers, TorrentRequests, ToTorrents } from "../messages.ts";
import { BackgroundJob } from "./background_job.ts";
import { noPeers } from "./shared_torrent.ts";
import type { StreamServer } from "./stream_server.ts";
import { type Send, StreamSession } from "./stream_session.ts";
import type { Swarm } from "./swarm.ts";

export interface JobTools {
  readonly swarm: Swarm;
  readonly server: StreamServer;
  readonly turns: DownloadTurns;
  send(answer: FromTorrents): void;
}

/** In place of the page that is gone. */
const noPage = 0;

/** The one stream and all background downloads. */
export class Jobs {
  readonly #tools: JobTools;
  /** By task, which keeps its name when another page goes on with it. */
  readonly #downloads = new Map<string, { readonly page: number; readonly job: BackgroundJob }>();
  #session: { readonly page: number; readonly stream: StreamSession } | null = null;
  /** How many read each stream beside its page. */
  readonly #readers = new Map<string, number>();
  /** Starts and stops of the stream, one after another. */
  #order: Promise<unknown> = Promise.resolve();

  constructor(tools: JobTools) {
    this.#tools = tools;
  }

  async receive(request: ToTorrents): Promise<void> {
    // These requests belong to no page, so they are handled before one is read.
    if (request.name === "readers") return this.#countReaders(request.url, request.change);
    const { page } = request;
    // Bound to the page of this request: a job or stream that gets it goes on answering that page.
    const send: Send = <K extends keyof TorrentAnswers>(name: K, message: TorrentAnswers[K]) =>
      this.#tools.send({ page, name, message } as FromTorrents);
    switch (request.name) {
      case "StartTorrentSignal":
        return this.#inOrder(async () => {
          // Stops the stream of whatever page has it. If that fails, no new one is made and the
          // old session stays set.
          await this.#session?.stream.stop();
          const stream = new StreamSession(request.message, {
            ...this.#tools,
            send,
            tellFilm: (film) => this.#tools.send({ name: "film", film }),
          });
          this.#session = { page, stream };
        });
      case "StopTorrentSignal":
        return this.#inOrder(async () => {
          // The page hears "stopped" in any case, also when it had no stream or when a receiver
          // goes on reading it.
          await this.#leaveStream(page);
          const { sessionId } = request.message;
          const nothing = { progress: 0, streamUrl: "", fileName: "", ...noPeers };
          send("TorrentStatusSignal", { sessionId, state: "stopped", ...nothing });
        });
      case "PrepareTorrentEngineSwitchSignal":
        // Doesn't wait in the order, so it meets the session as it is now. A stream of another
        // page counts as none.
        if (this.#session?.page === page) return this.#session.stream.prepareSwitch(request.message);
        return send("TorrentErrorSignal", { id: request.message.sessionId, message: "No torrent stream is ready." });
      case "StartBackgroundTorrentDownloadSignal":
        return this.#startDownload(page, request.message, send);
      case "StopBackgroundTorrentDownloadSignal":
        return this.#downloads.get(request.message.jobId)?.job.stop();
      case "gone": {
        // A download that another page has started again carries that page's number, and isn't
        // stopped here.
        const downloads = [...this.#downloads.values()].filter((download) => download.page === page);
        await Promise.all([this.#inOrder(() => this.#leaveStream(page)), ...downloads.map(({ job }) => job.stop())]);
      }
    }
  }

  /** Ends when all that was started has ended. */
  async close(): Promise<void> {
    // Takes its turn in the order, so that a stream whose start was still waiting is stopped too.
    const stream = this.#inOrder(async () => this.#session?.stream.stop());
    await Promise.all([stream, ...[...this.#downloads.values()].map(({ job }) => job.stop())]);
  }

  async #stopStream(page: number): Promise<void> {
    // By the time of this turn the stream may belong to another page, which must keep it.
    if (this.#session?.page !== page) return;
    await this.#session.stream.stop();
    this.#session = null;
  }

  /** What a receiver plays goes on without its page, until the receiver has done. */
  async #leaveStream(page: number): Promise<void> {
    if (this.#session?.page !== page) return;
    // Only the page number changes to 0, and the stream runs on. `#countReaders` looks for that
    // number when the last reader leaves.
    if (this.#readers.has(this.#session.stream.address)) this.#session = { ...this.#session, page: noPage };
    else await this.#stopStream(page);
  }

  async #countReaders(url: string, change: 1 | -1): Promise<void> {
    // With one reader, a change of -1 gives 0 and the entry goes. An address in the map thus has
    // at least one reader, which `#leaveStream` relies on.
    const readers = (this.#readers.get(url) ?? 0) + change;
    if (readers > 0) {
      this.#readers.set(url, readers);
      return;
    }
    this.#readers.delete(url);
    // The address is compared within the turn, since another stream may have started meanwhile.
    // `noPage` makes this stop only a stream whose page has left; one that still has its page
    // stays.
    await this.#inOrder(async () => this.#session?.stream.address === url && this.#stopStream(noPage));
  }

  /** The same task again goes on where the last one stopped, when that has ended. */
  async #startDownload(
    page: number,
    start: TorrentRequests["StartBackgroundTorrentDownloadSignal"],
    send: Send,
  ): Promise<void> {
    // Not awaited here: the new job gets the promise as `before` and is in the map at once, so
    // that a third start finds the second job and not the first.
    const before = this.#downloads.get(start.jobId)?.job.stop();
    const job = new BackgroundJob(start, { ...this.#tools, send, before });
    this.#downloads.set(start.jobId, { page, job });
    await job.done;
    // A later start may have put its own job under this id, and that one must stay.
    if (this.#downloads.get(start.jobId)?.job === job) this.#downloads.delete(start.jobId);
  }

  #inOrder<T>(action: () => Promise<T>): Promise<T> {
    // The caller sees a failure through `turn`, but the stored chain swallows it. Otherwise one
    // failed action would keep all later ones from running.
    const turn = this.#order.then(action);
    this.#order = turn.catch(() => {});
    return turn;
  }
}
