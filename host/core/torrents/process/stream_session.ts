/*
 * Plays one file of a torrent while its pieces are still arriving. Constructing a session starts
 * `#run`, which waits for the torrent's contents, picks the file, opens a window on its pieces,
 * fills a first buffer and then has the local server give the file an address. Beside this run
 * loops for statistics, cache upkeep and look-ahead and, if wanted, a whole copy and subtitle
 * files. `#ended` stops that background work, while a separate failure signal carries the error
 * that ends playing. On the way out the background work finishes first, then the torrent is
 * released, and the cache is settled last.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { languageOfFileName } from "../../../../src/shared/languages/read_language.ts";
import { errorText } from "../../../../src/shared/log.ts";
import { LookAhead } from "../../../../src/shared/look_ahead.ts";
import { aborted } from "../../../aborted.ts";
import { classifiedBytes, classify } from "../../../media/playback/classify.ts";
import type { FilmStream } from "../../../web/films_first.ts";
import type { TorrentAnswers, TorrentRequests } from "../messages.ts";
import { subtitlesForFilm } from "./film_subtitles.ts";
import { keepWhole, ReportedFailure } from "./keep_whole.ts";
import { PieceFolder } from "./piece_folder.ts";
import { PlayWindow } from "./play_window.ts";
import { noPeers, type SharedTorrent } from "./shared_torrent.ts";
import { StreamCache } from "./stream_cache.ts";
import type { StreamServer } from "./stream_server.ts";
import type { Swarm } from "./swarm.ts";
import { metadataOf, partOfPiece, piecesOf, type TorrentContents, type TorrentFile } from "./torrent_contents.ts";

/**
 * Ties each message to its name, so that a wrong pairing fails to compile.
 */
export type Send = <K extends keyof TorrentAnswers>(name: K, message: TorrentAnswers[K]) => void;
type Start = TorrentRequests["StartTorrentSignal"];
type Switch = TorrentRequests["PrepareTorrentEngineSwitchSignal"];

export interface SessionTools {
  readonly swarm: Swarm;
  readonly server: StreamServer;
  readonly send: Send;
  tellFilm(film: FilmStream | null): void;
}

const statisticsMs = 1000;
const bufferCheckMs = 50;
const journalMs = 10_000;
const playlistName = /\.(m3u8?|mpd)$/i;
const noFilm = "The torrent has no streamable files.";

/** One file of a torrent that plays while it arrives. */
export class StreamSession {
  readonly #start: Start;
  readonly #tools: SessionTools;
  readonly #ended = new AbortController();
  /**
   * Set before `#ended` aborts, so that errors caused by stopping aren't reported as errors of the
   * torrent.
   */
  #isStopped = false;
  readonly #cache: StreamCache;
  /**
   * Settles after the clean-up in `#run`, which is what `stop` waits for.
   */
  readonly #running: Promise<void>;
  #shared: SharedTorrent | null = null;
  #window: PlayWindow | null = null;
  #file: TorrentFile | null = null;
  #isReady = false;
  /** The whole copy takes what arrives. */
  #isCopied: boolean;
  #address = "";

  /**
   * `#run` executes synchronously up to its first `await` and reports a state on the way, so the
   * fields it reads must be set before it is called.
   */
  constructor(start: Start, tools: SessionTools) {
    this.#start = start;
    this.#isCopied = start.completeDownload;
    this.#tools = tools;
    this.#cache = new StreamCache(start.cacheDir);
    this.#running = this.#run()
      .catch((error) => {
        if (!this.#isStopped) tools.send("TorrentErrorSignal", { id: start.sessionId, message: errorText(error) });
      })
      .finally(() => tools.tellFilm(null));
  }

  /** "" as long as there is nothing to read. */
  get address(): string {
    return this.#address;
  }

  /** Ends when nothing of it runs any more. */
  async stop(): Promise<void> {
    this.#isStopped = true;
    // Ends the waits and loops that listen to `#ended`. Awaiting `#running` then covers the
    // release of the torrent and the last work on the cache.
    this.#ended.abort();
    await this.#running;
  }

  /** Answers under the id of the request. */
  async prepareSwitch({ sessionId, positionMs, durationMs, bufferBytes, timeoutMs }: Switch): Promise<void> {
    // The answers carry the id of the switch request, not the one that this session was started
    // with.
    const fail = (message: string) => this.#tools.send("TorrentErrorSignal", { id: sessionId, message });
    const window = this.#window;
    const file = this.#file;
    if (!window || !file || !this.#isReady) return fail("No torrent stream is ready.");
    // With no buffer wanted there is nothing to wait for, and the window stays where it is.
    if (bufferBytes === 0n) return this.#report("engineSwitchReady", { sessionId, progress: 1 });
    const at = byteAt(file, positionMs, durationMs);
    window.moveTo(at);
    // Whichever comes first ends the wait: the end of the session or the time limit of the
    // request.
    const signal = AbortSignal.any([this.#ended.signal, AbortSignal.timeout(Number(timeoutMs))]);
    try {
      await this.#buffer(window, { sessionId, state: "preparingEngineSwitch", at, bytes: Number(bufferBytes), signal });
      this.#report("engineSwitchReady", { sessionId, progress: 1 });
    } catch {
      fail("The buffer was not filled in time.");
    }
  }

  /**
   * The order matters: `#shared` and `#file` are set before the copy and the subtitles start,
   * because both read them without a check.
   */
  async #run(): Promise<void> {
    const { signal } = this.#ended;
    const { cacheDir, source, fileIndex } = this.#start;
    this.#report("resolvingMetadata");
    this.#tools.tellFilm({ address: "", isShort: true });
    await mkdir(cacheDir, { recursive: true });
    // Each `use` needs its `release`. It stands before the `try` because there is nothing to
    // release when it fails.
    const { shared, release } = await this.#tools.swarm.use(source);
    this.#shared = shared;
    const background: Promise<unknown>[] = [this.#reportPeers()];
    try {
      // Without peers the contents may never come, so the end of the session has to end this wait
      // too.
      const contents = await Promise.race([shared.contents, aborted(signal)]);
      this.#tools.send("TorrentMetadataSignal", metadataOf(this.#start.sessionId, contents));
      const file = chooseFile(contents, fileIndex);
      this.#file = file;
      this.#report("initializing");
      // Kept apart from `#ended` so that the abort reason is the real error. `#play` gets it
      // through its combined signal, and what it throws reaches the handler in the constructor.
      const failure = new AbortController();
      const window = new PlayWindow(shared, { contents, file, cache: this.#cache, limits: this.#limits() }, (error) =>
        failure.abort(error),
      );
      // Assigned before the shelf is added, so that the `finally` block closes the window and
      // removes its shelf even when adding it fails.
      this.#window = window;
      await shared.addShelf(window.shelf);
      if (this.#start.completeDownload) background.push(this.#keepWhole(file));
      if (this.#start.discoverExternalSubtitles) background.push(this.#fetchSubtitles(contents));
      background.push(this.#lookAfterCache(window, failure), this.#followLookAhead(window));
      await this.#play(window, file, AbortSignal.any([signal, failure.signal, shared.failed]));
    } finally {
      // The loops end only once `#ended` aborts, so awaiting them earlier would hang when playing
      // fails by itself. They still use the torrent and the cache folder, which is why the shelf,
      // the torrent and the cache are let go of after them.
      this.#window?.close();
      this.#ended.abort();
      await Promise.all(background);
      if (this.#window) shared.removeShelf(this.#window.shelf);
      await release();
      await this.#leaveCache();
    }
  }

  /** Ends only with the session. */
  async #play(window: PlayWindow, file: TorrentFile, signal: AbortSignal): Promise<void> {
    const { sessionId, resumePositionMs, durationMs, initialBuffer } = this.#start;
    // Reads the first bytes of the file, so it waits until these have arrived. The window moves to
    // the resume position only afterwards.
    if (await isPlaylist(window, file, signal)) throw new Error(noFilm);
    const at = byteAt(file, resumePositionMs, durationMs);
    window.moveTo(at);
    // The address is given out only after this, so a player's first read at the resume position
    // finds data.
    await this.#buffer(window, { sessionId, state: "buffering", at, bytes: Number(initialBuffer), signal });
    const served = await this.#tools.server.serve({
      name: file.path,
      length: file.length,
      // A read ends when its own request is gone, and also when playing ends.
      read: (start, end, gone) => window.read(start, end, AbortSignal.any([gone, signal])),
    });
    try {
      // From here on `prepareSwitch` is accepted.
      this.#isReady = true;
      this.#address = served.url;
      this.#report("ready", { streamUrl: served.url, progress: 1 });
      await aborted(signal);
    } finally {
      served.end();
    }
  }

  async #buffer(
    window: PlayWindow,
    wanted: { sessionId: number; state: string; at: number; bytes: number; signal: AbortSignal },
  ): Promise<void> {
    const { sessionId, state, at, signal } = wanted;
    // Asks for at most half of what the window may hold, since a larger wish might never be met.
    // With a budget of 40 MB, a wish for 32 MB becomes 20 MB. At least one byte is asked for, even
    // with a budget of zero.
    const bytes = Math.min(wanted.bytes, Math.max(1, window.budget / 2));
    // An abort makes `pause` reject with a general `AbortError`. That is dropped here, and
    // `throwIfAborted` throws the signal's own reason instead, which is the error worth reporting.
    for (let progress = 0; ; await pause(bufferCheckMs, null, { signal }).catch(() => {})) {
      signal.throwIfAborted();
      const now = window.heldShare(at, bytes);
      if (now === 1) return;
      // Reports the first share and after that only rises. Shares of 0, 0, 0.25, 0.25 and 0.5 give
      // three reports: 0, 0.25 and 0.5. A full buffer returns before this, and the caller reports
      // what follows.
      if (progress === 0 || now > progress) this.#report(state, { sessionId, progress: now });
      // Zero stands for "nothing reported yet", so a share of 0 is stored as the smallest positive
      // number. Otherwise it would be reported again on every check.
      progress = Math.max(now, Number.MIN_VALUE);
    }
  }

  /**
   * `more` is spread last and replaces the defaults, including the session id when a switch is
   * answered.
   */
  #report(state: string, more: Partial<TorrentAnswers["TorrentStatusSignal"]> = {}): void {
    this.#tools.send("TorrentStatusSignal", {
      sessionId: this.#start.sessionId,
      state,
      progress: 0,
      streamUrl: "",
      fileName: this.#file?.path ?? "",
      ...(this.#shared?.peers ?? noPeers),
      ...more,
    });
  }

  async #reportPeers(): Promise<void> {
    while (await stillGoing(statisticsMs, this.#ended.signal)) this.#report("peerStats");
  }

  async #followLookAhead(window: PlayWindow): Promise<void> {
    const lookAhead = new LookAhead();
    // Tells it once straight away and then every second. The address stays "" until the file is
    // served.
    do this.#tools.tellFilm({ address: this.#address, isShort: lookAhead.isShort(window.heldAhead()) });
    while (await stillGoing(statisticsMs, this.#ended.signal));
  }

  #limits() {
    const { maxCache, minFreeSpace, lookAhead } = this.#start;
    return { maxCache: Number(maxCache), minFreeSpace: Number(minFreeSpace), lookAhead: Number(lookAhead) };
  }

  /** Keeps the caches within their limits, and ends the session when there is no room to play. */
  async #lookAfterCache(window: PlayWindow, failure: AbortController): Promise<void> {
    const { maxTotalCache, initialBuffer, minFreeSpace } = this.#start;
    let lastJournal = 0;
    // The least that playing needs, which can't be more than the cache may hold or the file has.
    // An initial buffer of 32 MB for a file of 10 MB gives 10 MB.
    const smallest = Math.min(Number(initialBuffer), this.#limits().maxCache, this.#file!.length);
    try {
      do {
        let free = await window.measureSpace();
        if (window.budget < smallest) {
          // A limit of zero deletes caches of other torrents, longest unused first. The session's
          // own folder is skipped.
          await this.#cache.makeRoom(0);
          free = await window.measureSpace();
        }
        // While a whole copy takes what arrives, playing can do without the cache. If the copy
        // fails, `#isCopied` turns false and the next turn ends the session here.
        if (window.budget < smallest && !this.#isCopied) {
          // For this state the two byte counts mean the free space and the space needed: the
          // smallest buffer plus what must stay free.
          this.#reportCopy("cacheInsufficientSpace", free, smallest + Number(minFreeSpace), this.#cache.folder);
          throw new Error("There is not enough space for the torrent cache.");
        }
        window.trim();
        // `lastJournal` begins at 0, so the first turn does this at once and later ones after more
        // than ten seconds. The time is taken before the work.
        if (Date.now() - lastJournal > journalMs) {
          lastJournal = Date.now();
          await this.#cache.makeRoom(Number(maxTotalCache));
          await this.#cache.writeJournal();
        }
      } while (await stillGoing(statisticsMs, this.#ended.signal));
    } catch (error) {
      // Whatever fails in this loop, deleting or writing the journal included, ends playing with
      // that error.
      failure.abort(error);
    }
  }

  async #leaveCache(): Promise<void> {
    const { clearCacheOnStop, persistentCache } = this.#start;
    if (clearCacheOnStop || !persistentCache) {
      // Writes under way must finish first, or they could put files back into the folder being
      // deleted.
      await this.#cache.pieces.settled();
      await this.#cache.delete();
    } else await this.#cache.leave(() => this.#window?.trim()).catch(() => {});
  }

  /**
   * `BigInt` throws for a fraction, so both counts must be whole numbers. A negative first count
   * becomes 0.
   */
  #reportCopy(state: string, downloaded: number, total: number, path: string): void {
    this.#tools.send("TorrentDownloadStatusSignal", {
      id: this.#start.sessionId,
      fileIndex: this.#file!.index,
      state,
      downloadedBytes: BigInt(Math.max(0, downloaded)),
      totalBytes: BigInt(total),
      path,
      fileName: this.#file!.path,
    });
  }

  /** Playing goes on when the copy fails. */
  async #keepWhole(file: TorrentFile): Promise<void> {
    const { completeDir, minFreeSpace, safDocumentUri } = this.#start;
    try {
      await keepWhole(this.#shared!, {
        files: [file],
        folder: completeDir,
        minFreeSpace: Number(minFreeSpace),
        signal: this.#ended.signal,
        // When there is a document URI, it is reported in place of the path on disk.
        report: ({ state, downloadedBytes, totalBytes, path }) =>
          this.#reportCopy(state, downloadedBytes, totalBytes, safDocumentUri || path),
      });
    } catch (error) {
      // `#lookAfterCache` reads this: from now on the cache alone must have enough room.
      this.#isCopied = false;
      if (this.#ended.signal.aborted || error instanceof ReportedFailure) return;
      this.#reportCopy(`failed: ${errorText(error)}`, 0, file.length, completeDir);
    }
  }

  /**
   * The files are fetched at the same time. Each handles its own failure, so one that fails
   * doesn't stop the others.
   */
  async #fetchSubtitles(contents: TorrentContents): Promise<void> {
    const found = subtitlesForFilm(this.#file!, contents.files);
    await Promise.all(found.map((file) => this.#fetchSubtitle(contents, file)));
  }

  /** The whole copy is watched later, without the torrent. What plays now needs no copy. */
  async #putBesideCopy(file: TorrentFile, text: Buffer): Promise<void> {
    const { completeDownload, completeDir } = this.#start;
    if (!completeDownload || completeDir === "") return;
    const path = join(completeDir, file.path);
    try {
      await mkdir(dirname(path), { recursive: true });
      // `wx` fails when the file exists, so a file already there is never overwritten.
      await writeFile(path, text, { flag: "wx" });
    } catch {
      // A download of its own may have been there first, or there is no such folder
    }
  }

  async #fetchSubtitle(contents: TorrentContents, file: TorrentFile): Promise<void> {
    const { signal } = this.#ended;
    const report = (state: string, progress: number, path = "") =>
      this.#tools.send("TorrentSubtitleSignal", {
        sessionId: this.#start.sessionId,
        fileIndex: file.index,
        name: basename(file.path),
        language: languageOfFileName(file.path) ?? "",
        format: extname(file.path).slice(1).toLowerCase(),
        path,
        state,
        progress,
      });
    const shared = this.#shared!;
    const folder = this.#cache.subtitleFolder(file.index);
    const path = join(folder, basename(file.path));
    report("downloading", 0);
    const kept = await readFile(path).catch(() => null);
    // A file of the right length from an earlier session counts as complete, and no piece has to
    // be fetched for it.
    if (kept?.length === file.length) {
      await this.#putBesideCopy(file, kept);
      return report("available", 1, path);
    }
    // An empty object serves as a key: the same one withdraws the wish in the `finally` block.
    const owner = {};
    const pieces = piecesOf(contents, file);
    // Where they stay until the file is written.
    const shelf = {
      folder: new PieceFolder(join(folder, "pieces")),
      takes: (index: number) => index >= pieces.from && index <= pieces.to,
      fail: () => {},
    };
    try {
      await shared.addShelf(shelf);
      shared.fetching.want(owner, [{ ...pieces, priority: 2 }]);
      const parts: Uint8Array[] = [];
      for (let index = pieces.from; index <= pieces.to; index++) {
        await shared.arrival(index, signal);
        // Cuts the file's bytes out of each piece. With pieces of 100 bytes, a file of 120 bytes
        // at offset 250 lies in pieces 2 and 3: 50 bytes from position 50, then 70 from position
        // 0.
        const { inPiece, length } = partOfPiece(contents, file, index);
        parts.push(await shared.store.read(index, inPiece, length));
      }
      const text = Buffer.concat(parts);
      await writeFile(path, text);
      await this.#putBesideCopy(file, text);
      report("available", 1, path);
    } catch {
      // Nothing is reported when the session is ending, as that is no failure of the subtitle.
      if (!signal.aborted) report("failed", 0);
    } finally {
      // Withdraws the wish before the shelf goes, so that no more pieces are asked for on its
      // behalf. The pieces themselves are then deleted, whether or not the file was written.
      shared.fetching.want(owner, []);
      shared.removeShelf(shelf);
      await shelf.folder.delete();
    }
  }
}

/**
 * An index of zero or more must name a usable file, and a bad one is an error. A negative index
 * leaves the choice open and takes the largest video.
 */
function chooseFile({ files }: TorrentContents, index: number): TorrentFile {
  if (index >= 0) {
    const file = files[index];
    if (!file) throw new Error("The torrent has no such file.");
    if (playlistName.test(file.path)) throw new Error(noFilm);
    if (file.length === 0 || file.isPadding) throw new Error("The chosen file is empty: no streamable files.");
    return file;
  }
  // `filter` makes a new array, so sorting leaves the order of `files` alone, which the indexes
  // rely on.
  const [largest] = files.filter((file) => file.isVideo && file.length > 0).sort((a, b) => b.length - a.length);
  if (!largest) throw new Error(noFilm);
  return largest;
}

/** Whatever it is called: the player would ask for any address that a playlist names. */
async function isPlaylist(window: PlayWindow, { length }: TorrentFile, signal: AbortSignal): Promise<boolean> {
  const start: Uint8Array[] = [];
  for await (const bytes of window.read(0, Math.min(length, classifiedBytes), signal)) start.push(bytes);
  return typeof classify(Buffer.concat(start)) === "object";
}

/** About where a position lies in the file; its beginning when that can't be told. */
function byteAt({ length }: TorrentFile, positionMs: bigint, durationMs: bigint): number {
  // Covers a missing position, an unknown duration of 0 and a position at or past the end.
  if (positionMs <= 0n || durationMs <= positionMs) return 0;
  // 15 seconds into a minute of a file of 1,000,000 bytes gives byte 250,000. The bytes per second
  // vary, so this is only near the real place.
  return Math.floor((length * Number(positionMs)) / Number(durationMs));
}

/**
 * True after the pause, false as soon as the signal aborts, also when it had aborted before the
 * call.
 */
async function stillGoing(afterMs: number, signal: AbortSignal): Promise<boolean> {
  return pause(afterMs, true, { signal }).catch(() => false);
}
