/*
 * Turns calls of the application into messages to the native core and the core's signals into
 * promises, listener calls and a session object. A start prepares its files, waits its turn in a
 * queue, stops what runs, opens a session and sends it off; the session's outcome then settles by
 * a ready status, an error, a timeout or a stop. Signals are matched to the session by a
 * generation number, so late ones from an earlier session are dropped. Methods that await look
 * again at whether their session is still the current one before they act on it.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { playerHandlersAttached, SignalTimeoutError, send, signalStream } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { FromCore } from "../../shared/messages/index.ts";
import {
  noTorrentPeers,
  type TarvixTorrentDownloadStatus,
  type TarvixTorrentMetadata,
  type TarvixTorrentPeerStats,
  type TarvixTorrentProgress,
  type TarvixTorrentSubtitle,
} from "../../shared/torrent_status.ts";
import { type BackgroundDownload, downloadInBackground, sanitizeJobName, workFolderOf } from "./background_download.ts";
import {
  type CompleteDownloadTarget,
  type DownloadDirectories,
  prepareCompleteDownloadTarget,
  SafCopy,
} from "./complete_copy.ts";
import { prepareEngineSwitch } from "./engine_switch.ts";
import { NoTorrentSpace } from "./no_torrent_space.ts";
import { readTorrentMetadata } from "./read_metadata.ts";
import { placeSubtitles } from "./session_subtitles.ts";
import { torrentMetadata, torrentPeerStats, torrentProgress, torrentSubtitle } from "./status_models.ts";
import {
  checkStreamOptions,
  metadataOptions,
  type TorrentStreamOptions,
  torrentOptionsKey,
  toUnsigned,
} from "./stream_options.ts";
import { isOfTorrent, type PlaybackPlace, type StreamSession, sendStart } from "./stream_session.ts";
import {
  emptyTorrentCache,
  jobsName,
  pruneTorrentCache,
  torrentCacheDirectory,
  torrentCacheSize,
} from "./torrent_cache.ts";
import { resolveRemoteTorrentFile, torrentStorageKey } from "./torrent_sources.ts";

/**
 * A position and duration given here become the session's first place, which a stop sends on if
 * nothing newer was noted.
 */
export interface StreamStart extends Partial<PlaybackPlace> {
  /** "player" by default. */
  readonly owner?: string;
  onMetadata?(metadata: TarvixTorrentMetadata): void;
  /**
   * May be called before a session exists, since resolving a remote torrent file gets the same
   * callback.
   */
  onProgress?(progress: TarvixTorrentProgress): void;
}

/** What is told of the session that runs. */
export interface TorrentSessionListener {
  /**
   * Also called with noTorrentPeers when a session opens, and with the counts of an engine switch.
   */
  onPeerStats?(stats: TarvixTorrentPeerStats): void;
  /**
   * Called again for the same file whenever its state changes, so a receiver should replace by
   * `fileIndex`.
   */
  onSubtitle?(subtitle: TarvixTorrentSubtitle): void;
  /** `fileIndex`: -1 when unknown. */
  onDownloadStatus?(status: TarvixTorrentDownloadStatus, fileIndex: number): void;
}

const stopTimeoutMs = 15_000;
/**
 * Words for the timeout message, by status state. A state without an entry, such as "peerStats",
 * keeps the phase before it.
 */
const phases: Readonly<Record<string, string>> = {
  resolvingMetadata: "resolving torrent metadata",
  initializing: "initializing the selected torrent file",
  buffering: "preparing the initial playback buffer",
};

/** The application's way to the native core's torrents: one stream at a time, and downloads beside it. */
export class NativeTorrentEngine {
  readonly #directories: DownloadDirectories;
  /**
   * A set, so a listener added twice is called once and the first removal ends it.
   */
  readonly #listeners = new Set<TorrentSessionListener>();
  readonly #owner = signal<string | null>(null);
  /** The work folders of the downloads that run. */
  readonly #openJobs = new Set<string>();
  #isListening = false;
  /**
   * Replaced as a whole for each start, never reused. Code that awaited something compares it by
   * identity to learn whether its session is still the one that runs.
   */
  #session: StreamSession | null = null;
  /** Whether the native side may still be streaming. */
  #isActive = false;
  /**
   * The stop under way, shared by whoever asks for one meanwhile; null otherwise.
   */
  #stopping: Promise<void> | null = null;
  /**
   * Counts the starts asked for. A start whose number is no longer the highest gives up.
   */
  #requests = 0;
  /**
   * Begins at the clock times 1000, so a newly made engine normally starts above the ids an
   * earlier one gave out. The value, about 1.8e15, is still below the 9.0e15 up to which numbers
   * are exact.
   */
  #generation = Date.now() * 1000;
  /**
   * The end of the queue of starts. It never rejects, so one failed start doesn't block those
   * behind it.
   */
  #starts: Promise<unknown> = Promise.resolve();
  #lastPeerStats = noTorrentPeers;
  #lastDownloadStatus: TarvixTorrentDownloadStatus | null = null;

  constructor(directories: DownloadDirectories) {
    this.#directories = directories;
  }

  /** Who streams, or null. */
  get sessionOwner(): ReadonlySignal<string | null> {
    return this.#owner;
  }

  /**
   * Keeps the last counts after a stop, until the next session opens.
   */
  get lastPeerStats(): TarvixTorrentPeerStats {
    return this.#lastPeerStats;
  }

  /**
   * Null until the session reports a download, and again once it has stopped.
   */
  get lastDownloadStatus(): TarvixTorrentDownloadStatus | null {
    return this.#lastDownloadStatus;
  }

  /** The subtitle files of the session, as far as they are known. */
  torrentSubtitles(): readonly TarvixTorrentSubtitle[] {
    // A new array, so later signals don't change what the caller holds.
    return [...(this.#session?.subtitles.values() ?? [])];
  }

  /** Until the answered function is called. */
  listen(listener: TorrentSessionListener): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  torrentStorageKey(source: string): Promise<string> {
    return torrentStorageKey(source);
  }

  /** The local address of the stream. Takes the place of the session that runs. */
  async startTorrentStream(source: string, options: TorrentStreamOptions, start: StreamStart = {}): Promise<string> {
    checkStreamOptions(options);
    const owner = start.owner ?? "player";
    if (owner.trim() === "") throw new RangeError("owner: Cannot be empty");
    // Counted before the first await, so that of two calls made in a row the later one wins,
    // however long each takes to prepare.
    const request = ++this.#requests;
    this.#attachTorrentSignalListeners();
    const storageKey = await torrentStorageKey(source);
    const { initialBuffer, metadataTimeout: timeoutMs } = options;
    const { onProgress } = start;
    // The preparations up to the queue run beside the current session, which plays on until this
    // start gets its turn.
    const reference = await resolveRemoteTorrentFile(source, { storageKey, initialBuffer, timeoutMs, onProgress });
    const cacheDir = `${await torrentCacheDirectory()}/${storageKey}`;
    await platform().files.createFolder(cacheDir);
    const folderName = options.downloadSubfolder ?? storageKey;
    const { downloadCompleteTorrents: downloadComplete, downloadDirectory } = options;
    const wanted = { downloadComplete, downloadDirectory };
    const complete = await prepareCompleteDownloadTarget(this.#directories, folderName, wanted);

    const begin = async () => {
      // Checked before stopping, or an outdated start would end the session of a newer one.
      this.#checkRequest(request);
      // Lets a stop under way finish first, so the next line judges its result. If that stop timed
      // out, the core may still be active and a second stop is sent.
      await this.#stopping;
      await this.stopTorrentSession();
      // Stopping can take up to 15 seconds, time enough for another start to be asked for.
      this.#checkRequest(request);
      const session = this.#open(source, storageKey, folderName, { options, start, complete, owner });
      // Listens before the start is sent, so that no early status is lost.
      const end = this.#follow(session, options, start);
      log(`Starting torrent stream ${storageKey}`);
      if (reference !== source) log(`Using validated local torrent metadata: ${reference}`);
      const directory = complete.folder || "(default cache only)";
      log(`Torrent complete-download enabled=${complete.enabled}, directory=${directory}`);
      // Set before sending, so a stop from here on always reaches the core and signals for this
      // session are accepted.
      this.#isActive = true;
      sendStart(session, { reference, cacheDir, options, complete });
      return { session, end };
    };
    // The turn ends when the start is sent, not when the stream is ready. A newer start can
    // therefore cut in while this one still waits for its outcome.
    const turn = this.#starts.then(begin);
    this.#starts = turn.catch(() => {});
    const { session, end } = await turn;
    try {
      return await session.outcome.promise;
    } catch (error) {
      // After a timeout or an error the core still works on this start and has to be stopped. If
      // another session has taken over, it must be left alone.
      if (this.#session === session) await this.stopTorrentSession();
      throw error;
    } finally {
      end();
    }
  }

  /** The address of a session that already serves this torrent with such options; null when there is none. */
  async joinTorrentStream(
    source: string,
    options: TorrentStreamOptions | null = null,
    owner = "player",
  ): Promise<string | null> {
    const session = this.#session;
    if (!session) return null;
    // Comparing the torrent awaits, and the session may have been replaced meanwhile, so it is
    // looked up again.
    if (!(await isOfTorrent(session, source)) || this.#session !== session) return null;
    if (options && torrentOptionsKey(options) !== session.optionsKey) return null;
    if (this.#owner.value !== owner) return null;
    if (session.address === null) log(`Joining the start in flight for the same torrent ${session.storageKey}`);
    // Settled for a stream that is ready, so it answers at once. For a start in flight the joiner
    // waits and also shares its failure.
    return session.outcome.promise;
  }

  /** Ends whatever runs, once that is confirmed or has taken too long. */
  async stopTorrentSession(place: Partial<PlaybackPlace> = {}): Promise<void> {
    const session = this.#session;
    // Without effect once the stream is ready. Otherwise it frees the waiting start at once
    // instead of leaving it to its timeout.
    session?.outcome.reject(new Error("Torrent startup cancelled because playback was closed."));
    if (this.#stopping) return this.#stopping;
    // An active core without a session is what a timed out stop leaves behind; that case goes on
    // and sends another stop.
    if (!this.#isActive && !session) return;
    // The caller's place counts first, then the last one noted for the session, then null.
    const position = place.position ?? session?.place.position;
    const duration = place.duration ?? session?.place.duration;
    this.#stopping = this.#stop({ position: position ?? null, duration: duration ?? null }).finally(() => {
      this.#stopping = null;
    });
    return this.#stopping;
  }

  /** Ends the session only when it is the owner's and of this torrent. */
  async stopTorrentSessionIfOwned(
    source: string,
    place: Partial<PlaybackPlace> = {},
    owner = "player",
  ): Promise<boolean> {
    const session = this.#session;
    if (!session || this.#owner.value !== owner) return false;
    if (!(await isOfTorrent(session, source)) || this.#session !== session) return false;
    await this.stopTorrentSession(place);
    return true;
  }

  /** Where playing is, for the next stop. */
  noteTorrentPlaybackPosition(place: PlaybackPlace): void {
    // Notes nothing before the stream has an address or while the duration is unknown or 0, so
    // such a report doesn't overwrite a usable place.
    if (this.#session?.address && (place.duration ?? 0) > 0) this.#session.place = place;
  }

  /** What a torrent holds. */
  resolveTorrentMetadata(
    source: string,
    timeoutMs = metadataOptions.metadataTimeout,
    signal?: AbortSignal,
  ): Promise<TarvixTorrentMetadata> {
    // This method isn't async, so without the handlers it throws right away rather than answering
    // a rejected promise.
    this.#attachTorrentSignalListeners();
    return readTorrentMetadata(source, timeoutMs, signal);
  }

  /** Has the data that the next engine will read first; false when there was none to wait for. */
  async prepareTorrentEngineSwitch(
    bufferBytes: number,
    { position, duration }: PlaybackPlace,
    timeoutMs: number,
    onProgress?: (progress: TarvixTorrentProgress) => void,
  ): Promise<boolean> {
    // A buffer of 0 passes, while a wait of 0 doesn't. The position isn't checked here and may be
    // null.
    if (!this.#session?.address || !duration || duration <= 0 || bufferBytes < 0 || timeoutMs <= 0) return false;
    this.#attachTorrentSignalListeners();
    return prepareEngineSwitch({
      sessionId: this.#nextGeneration(),
      ...{ position, duration, bufferBytes, timeoutMs },
      // The switch has a number of its own, which the session's listeners ignore, so its peer
      // counts are published here.
      onStatus: (status) => {
        this.#publishPeerStats(torrentPeerStats(status));
        onProgress?.(torrentProgress(status, bufferBytes));
      },
    });
  }

  /** Fetches whole files beside the stream. Ends when all of them are there. */
  async startBackgroundTorrentDownload(
    download: BackgroundDownload,
  ): Promise<ReadonlyMap<number, TarvixTorrentDownloadStatus>> {
    this.#attachTorrentSignalListeners();
    const workFolder = sanitizeJobName(download.jobId);
    // Marked before the download begins, so that pruning or clearing the cache meanwhile spares
    // its folder.
    this.#openJobs.add(workFolder);
    try {
      const results = await downloadInBackground(download, this.#directories);
      // Reached only on success. After a failure the work folder stays for a later try, but is no
      // longer marked, so the caller has to name it in `openJobs` to keep it from pruning.
      await this.forgetBackgroundTorrentDownload(download.jobId);
      return results;
    } finally {
      this.#openJobs.delete(workFolder);
    }
  }

  /** Deletes what only a download that goes on later needs. */
  async forgetBackgroundTorrentDownload(jobId: string): Promise<void> {
    const folder = await workFolderOf(jobId);
    // A failed deletion is only logged, so a finished download still answers its results.
    await platform()
      .files.remove(folder)
      .catch((error) => log(`Unable to delete ${folder}: ${errorText(error)}`));
  }

  stopBackgroundTorrentDownload(jobId: string): void {
    if (jobId.trim() !== "") send("StopBackgroundTorrentDownloadSignal", { jobId });
  }

  /** Bytes. */
  async torrentCacheSize(): Promise<number> {
    return torrentCacheSize(await torrentCacheDirectory());
  }

  /** Answers the bytes that stay. `openJobs`: the work folders of downloads that go on later. */
  async pruneTorrentCacheToLimit(maxBytes: number, openJobs: readonly string[] = []): Promise<number> {
    // The limit yields to what is needed: with a limit of 0, the cache of the running session
    // still stays and is counted in the answer.
    return pruneTorrentCache(await torrentCacheDirectory(), maxBytes, (key) => this.#isNeeded(key, openJobs));
  }

  /** Answers the bytes that were freed. */
  async clearTorrentCache(openJobs: readonly string[] = []): Promise<number> {
    await this.stopTorrentSession();
    // Still true when the stop timed out. The core might be writing to these files, so nothing is
    // deleted.
    if (this.#isActive) {
      throw new Error(
        "The native torrent session did not confirm that it stopped. The cache was not deleted to avoid corrupting active data.",
      );
    }
    return emptyTorrentCache((key) => this.#isNeeded(key, openJobs));
  }

  /**
   * Decides by cache key. A stream is kept by its storage key, a download by the folder name after
   * the jobs prefix: for jobsName, a slash and "a", the job is "a". Without a session the first
   * comparison can't match.
   */
  #isNeeded(key: string, openJobs: readonly string[]): boolean {
    if (key === this.#session?.storageKey) return true;
    const job = key.startsWith(`${jobsName}/`) ? key.slice(jobsName.length + 1) : null;
    return job !== null && (this.#openJobs.has(job) || openJobs.includes(job));
  }

  /**
   * One count for sessions, stops and engine switches, so no two of them share an id within this
   * engine.
   */
  #nextGeneration(): number {
    return ++this.#generation;
  }

  #checkRequest(request: number): void {
    if (request !== this.#requests) throw new Error("Torrent startup superseded by a newer playback request.");
  }

  /**
   * Runs without an await, so nobody sees a session without its owner. Expects that the one before
   * it has stopped, since it simply takes its place.
   */
  #open(
    source: string,
    storageKey: string,
    folderName: string,
    {
      options,
      start,
      complete,
      owner,
    }: {
      options: TorrentStreamOptions;
      start: StreamStart;
      complete: CompleteDownloadTarget;
      owner: string;
    },
  ): StreamSession {
    const generation = this.#nextGeneration();
    const { target, root, error } = complete;
    // Lets the copy ask whether its session still runs, after steps that take time.
    const isCurrent = () => this.#session?.generation === generation;
    const session: StreamSession = {
      generation,
      source,
      storageKey,
      optionsKey: torrentOptionsKey(options),
      copy: target && root !== null ? new SafCopy(target, { root, folderName }, isCurrent) : null,
      outcome: Promise.withResolvers(),
      subtitles: new Map(),
      video: "",
      subtitlePlaces: null,
      files: [],
      address: null,
      place: { position: start.position ?? null, duration: start.duration ?? null },
    };
    // The outcome can be rejected before anyone awaits it. This marks it as handled; those who
    // await it later still get the error.
    session.outcome.promise.catch(() => {});
    this.#publishPeerStats(noTorrentPeers);
    this.#lastDownloadStatus = null;
    this.#session = session;
    this.#owner.value = owner;
    // A target that couldn't be prepared doesn't keep the film from playing. It is told as a
    // failed download with 0 bytes and file index -1, as no file is concerned.
    if (error) {
      const state = `failed: SAF permission required: ${errorText(error)}`;
      this.#publishDownloadStatus(session, { state, downloadedBytes: 0, totalBytes: 0, path: root ?? "" }, -1);
    }
    return session;
  }

  /** Listens to one start until the answered function is called. */
  #follow(
    session: StreamSession,
    { initialBuffer, metadataTimeout }: TorrentStreamOptions,
    start: StreamStart,
  ): () => void {
    // Both checks are needed: the id tells whose signal it is, and the identity whether that
    // session still runs.
    const isMeant = (id: number) => id === session.generation && this.#session === session;
    let phase = phases.resolvingMetadata;
    // The last real state and progress, which a mere peer count repeats. After
    // "resolvingMetadata", a "peerStats" status is told as "resolvingMetadata" with new counts.
    let reached: Pick<TarvixTorrentProgress, "state" | "progress"> = { state: "resolvingMetadata", progress: 0 };
    const stopStatus = signalStream("TorrentStatusSignal").listen((status) => {
      // Once the address is known, this listener has done its work; later peer counts come through
      // the lasting listener.
      if (!isMeant(status.sessionId) || session.address !== null) return;
      const reported = torrentProgress(status, initialBuffer);
      // Counting peers changes nothing about what is being done
      if (status.state !== "peerStats") reached = { state: reported.state, progress: reported.progress };
      this.#publishPeerStats(torrentPeerStats(status));
      session.copy?.exposeName(status.fileName);
      // Keeps the first name that isn't empty; subtitles are placed by it later.
      session.video ||= status.fileName;
      start.onProgress?.({ ...reported, ...reached });
      phase = phases[status.state] ?? phase;
      // A ready status without an address can't be played, so the start goes on waiting.
      if (status.state !== "ready" || status.streamUrl === "") return;
      session.address = status.streamUrl;
      session.outcome.resolve(status.streamUrl);
    });
    const stopErrors = signalStream("TorrentErrorSignal").listen(({ id, message }) => {
      if (!isMeant(id)) return;
      // The core reports a lack of space as a download status and the failure as an error. The
      // figures are at hand only if the status came first.
      const status = this.#lastDownloadStatus;
      const isFull = status?.state === "cacheInsufficientSpace";
      session.outcome.reject(isFull ? new NoTorrentSpace(message, status) : new Error(message));
    });
    const stopMetadata = signalStream("TorrentMetadataSignal").listen((message) => {
      if (!isMeant(message.id)) return;
      const metadata = torrentMetadata(message);
      session.files = metadata.files;
      start.onMetadata?.(metadata);
    });
    // Covers the whole start and not just the metadata, hence the changing phase in the message. A
    // timeout of 0 or less sets no timer, and the start waits without limit.
    const timer =
      metadataTimeout > 0 &&
      setTimeout(() => session.outcome.reject(new SignalTimeoutError(`Timed out while ${phase}.`)), metadataTimeout);
    return () => {
      if (timer) clearTimeout(timer);
      stopStatus();
      stopErrors();
      stopMetadata();
    };
  }

  /**
   * The session and its owner stay in place while the core is asked, and are dropped in the end
   * whether it confirmed or not.
   */
  async #stop({ position, duration }: PlaybackPlace): Promise<void> {
    const sessionId = this.#nextGeneration();
    const matches = (status: FromCore["TorrentStatusSignal"]) => {
      return status.sessionId === sessionId && status.state === "stopped";
    };
    // Waits before it sends, or a quick answer could be missed. The stop's own id keeps the
    // confirmation of an earlier stop from counting.
    const confirmed = signalStream("TorrentStatusSignal").next({ matches, timeoutMs: stopTimeoutMs });
    try {
      send("StopTorrentSignal", { sessionId, positionMs: toUnsigned(position), durationMs: toUnsigned(duration) });
      await confirmed;
      // Skipped on a timeout, so the engine remembers that the core may still be streaming.
      this.#isActive = false;
    } catch (error) {
      if (!(error instanceof SignalTimeoutError)) throw error;
      log(
        "Timed out waiting for the native torrent session to stop; the queued stop remains ordered before the next start.",
      );
    } finally {
      this.#session = null;
      this.#lastDownloadStatus = null;
      this.#owner.value = null;
    }
  }

  /** Fails when the application didn't attach the handlers of these messages. */
  #attachTorrentSignalListeners(): void {
    if (!playerHandlersAttached) {
      throw new Error(
        "The player's native features require the host application to attach the plugin's signal handlers before the native core is started.",
      );
    }
    // These listeners are added once and stay for the life of the engine; sessionOf picks the
    // session anew for each signal.
    if (this.#isListening) return;
    this.#isListening = true;
    // Null for signals of an earlier session, and for those that arrive before a start was sent or
    // after a stop was confirmed.
    const sessionOf = (id: number) => (this.#isActive && this.#session?.generation === id ? this.#session : null);
    signalStream("TorrentStatusSignal").listen((status) => {
      if (status.state === "peerStats" && sessionOf(status.sessionId)) this.#publishPeerStats(torrentPeerStats(status));
    });
    signalStream("TorrentSubtitleSignal").listen((message) => {
      const session = sessionOf(message.sessionId);
      if (!session) return;
      // Worked out once, at the first subtitle, from the video name and files known by then.
      session.subtitlePlaces ??= placeSubtitles(session.video, session.files);
      const place = session.subtitlePlaces.get(message.fileIndex);
      const subtitle = { ...torrentSubtitle(message), ...place };
      // A later signal for the same file replaces the entry, so the map holds its newest state.
      session.subtitles.set(subtitle.fileIndex, subtitle);
      for (const listener of this.#listeners) listener.onSubtitle?.(subtitle);
      if (subtitle.state !== "available" || !subtitle.path) return;
      // Where the queue would put it too
      const file = session.files.find(({ index }) => index === subtitle.fileIndex);
      // Only a session with a SAF copy has anything to do here. The label stands in when the file
      // isn't in the list.
      session.copy?.addSubtitle(file?.name ?? subtitle.label, subtitle.path);
    });
    signalStream("TorrentDownloadStatusSignal").listen((message) => {
      const session = sessionOf(message.id);
      if (session) void this.#passDownloadStatus(session, message);
    });
  }

  /**
   * Passes a status on unchanged, except "complete" with a SAF copy: the file must first be
   * finished at its target. Listeners then see "finalizing", and after it "complete" with the path
   * of the copy, or a failure.
   */
  async #passDownloadStatus(session: StreamSession, message: FromCore["TorrentDownloadStatusSignal"]): Promise<void> {
    let { state, path } = message;
    const bytes = { downloadedBytes: Number(message.downloadedBytes), totalBytes: Number(message.totalBytes) };
    if (state === "complete" && session.copy) {
      await session.copy.settled();
      // The session may have ended during the wait. Its status would then overwrite that of the
      // next one.
      if (this.#session !== session) return;
      this.#publishDownloadStatus(session, { ...bytes, state: "finalizing", path }, message.fileIndex);
      try {
        path = await session.copy.finish(message.fileName);
      } catch (error) {
        // The path stays the one the core reported, as no finished copy can be named.
        state = `failed: unable to finalize SAF download: ${errorText(error)}`;
      }
      if (this.#session !== session) return;
    }
    this.#publishDownloadStatus(session, { ...bytes, state, path }, message.fileIndex);
    log(`Torrent complete-download state=${state}, bytes=${bytes.downloadedBytes}/${bytes.totalBytes}, path=${path}`);
  }

  #publishDownloadStatus(
    { source, generation }: StreamSession,
    status: Omit<TarvixTorrentDownloadStatus, "sourceUrl" | "generation">,
    fileIndex: number,
  ): void {
    // Stored before the listeners run, so one that reads lastDownloadStatus finds the same status.
    this.#lastDownloadStatus = { sourceUrl: source, generation, ...status };
    for (const listener of this.#listeners) listener.onDownloadStatus?.(this.#lastDownloadStatus, fileIndex);
  }

  #publishPeerStats(stats: TarvixTorrentPeerStats): void {
    this.#lastPeerStats = stats;
    for (const listener of this.#listeners) listener.onPeerStats?.(stats);
  }
}
