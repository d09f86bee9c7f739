/*
 * Brings together the user's requests, the reports of the receiver and the refusals met by the
 * gateway, and passes each to the part that handles it. Titles, which have a list of sources, and
 * direct casts of files or torrents share one set of attempts, statuses, messages and progress, so
 * whatever begins last takes over from the one before. A report updates the receiver first, is
 * then judged for a loss and noted for the place, and reaches the current attempt only if the
 * connection holds. Handlers depend on that order, since they compare with the state before and
 * use the place just noted.
 */
import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { BroadcastStream } from "../../cast/models/broadcast_stream.ts";
import { type CastSessionState, isSessionConnected } from "../../cast/models/cast_session_state.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick, type SnackBarHandle } from "../../ui_kit/index.ts";
import type {
  CastSessionController,
  CastSources,
  DownloadPreparationPhase,
  LocalFileCast,
  TorrentCast,
} from "../cast_session_controller.ts";
import type { OriginAuthorizationFailure } from "../gateway/cast_gateway.ts";
import { CastAttempts } from "./cast_attempts.ts";
import { CastDelivery } from "./cast_delivery.ts";
import { CastMessages } from "./cast_messages.ts";
import type { CastParts } from "./cast_parts.ts";
import { CastProgress } from "./cast_progress.ts";
import { CastReceiver } from "./cast_receiver.ts";
import type { CastConnectionChange } from "./cast_statuses.ts";
import { DirectCast, directFailureText } from "./direct_cast.ts";
import { HeldTorrent } from "./held_torrent.ts";
import { LossNotice } from "./loss_notice.ts";
import { castOpenContent } from "./open_content_cast.ts";
import { originRefusal } from "./origin_refusal.ts";
import { SessionLossJudge } from "./session_loss.ts";
import { SourceCheck } from "./source_check.ts";
import { hasStarted } from "./start_waiter.ts";
import { StatusBoard } from "./status_board.ts";
import { TitleCast } from "./title_cast.ts";

const miniBarHeight = 76;
const statusBarHeight = 58;

/** The one of the application: follows the receiver, and puts one film after the other on it. */
export class CastSession implements CastSessionController {
  readonly #parts: CastParts;
  readonly #receiver: CastReceiver;
  readonly #attempts = new CastAttempts();
  readonly #progress = new CastProgress();
  readonly #statuses = new StatusBoard();
  /**
   * Passed as a function because it reads `sessionConnected` and `session`, which the constructor
   * sets only after the fields; it must not be called before then.
   */
  readonly #messages = new CastMessages(() => this.castBarsBottomInset());
  readonly #loss = new SessionLossJudge();
  /**
   * The callback may answer null, in which case no notice is shown.
   */
  readonly #lossNotice = new LossNotice((position) => this.#offerToContinue(position));
  readonly #delivery: CastDelivery;
  readonly #torrent: HeldTorrent;
  readonly #title: TitleCast;
  readonly #direct: DirectCast;
  readonly #castReady = signal(false);
  readonly #stops: (() => void)[];

  readonly session: ReadonlySignal<CastSessionState>;
  readonly sessionConnected: ReadonlySignal<boolean>;
  readonly castReady: ReadonlySignal<boolean> = this.#castReady;
  /**
   * This and the fields after it read private fields declared above. Moved higher, they would read
   * them before they are set, which throws.
   */
  readonly preparing = this.#attempts.isPreparing;
  readonly castPreparation = this.#statuses.cast;
  readonly downloadPreparation = this.#statuses.download;
  readonly torrentStatus = this.#statuses.torrent;
  readonly sources: ReadonlySignal<CastSources | null>;
  readonly connectionChanges = new BroadcastStream<CastConnectionChange>();

  constructor(parts: CastParts) {
    this.#parts = parts;
    this.#receiver = new CastReceiver(parts.receivers);
    this.session = this.#receiver.session;
    this.sessionConnected = computed(() => isSessionConnected(this.session.value));
    // One and the same instance of each goes to all the parts, so an attempt begun by one of them
    // is seen by the others.
    const common = {
      ...parts,
      receiver: this.#receiver,
      attempts: this.#attempts,
      progress: this.#progress,
      statuses: this.#statuses,
      messages: this.#messages,
    };
    this.#delivery = new CastDelivery(common);
    this.#torrent = new HeldTorrent(this.#statuses);
    const sourceCheck = new SourceCheck(parts.gateway);
    const titleParts = { ...common, delivery: this.#delivery, torrent: this.#torrent, sourceCheck };
    this.#title = new TitleCast(titleParts);
    // A direct cast has to drop the title's sources first, else their search could go on and send
    // another source over it.
    this.#direct = new DirectCast({ ...titleParts, dropTitle: () => this.#title.sources.drop() });
    this.sources = this.#title.sources.sources;
    // The handlers use the parts built above, so listening comes last. The place is also saved
    // before the box is flushed, so that the latest one gets in.
    this.#stops = [
      parts.receivers.sessionStates.listen((state) => this.#noteSession(state)),
      parts.gateway.originAuthorizationFailures.listen((failure) => this.#noteRefusal(failure)),
      find("persistentBox").beforeFlush(() => void this.#progress.save()),
    ];
    // Not awaited; a failure is logged and leaves `castReady` false. The direct casts call it
    // again, which is their second chance.
    void this.#initializeCastLayer();
  }

  /**
   * A name that is missing or blank gives way to that of the protocol. Null unless fully
   * connected.
   */
  connectedReceiverName(): string | null {
    const { connection, protocol, device } = this.session.peek();
    if (connection !== "connected") return null;
    return device?.name.trim() || { airPlay: "AirPlay", googleCast: "Chromecast", dlna: "DLNA" }[protocol];
  }

  /**
   * Reads `.value` and not `peek`, so a computed or effect that calls it runs again when the
   * route, the session or a status changes.
   */
  castBarsBottomInset(): number {
    const [path] = find("navigator").currentRoute.value.split("?");
    if (path === "/playervideo") return 0;
    const hasMiniBar = this.sessionConnected.value && this.session.value.media !== null;
    // Each status that is shown takes one bar. With the mini bar and two statuses this gives 76 +
    // 2 * 58 = 192; on the player's page it is 0.
    const statuses = [this.torrentStatus, this.castPreparation, this.downloadPreparation];
    const count = statuses.filter((status) => status.value !== null).length;
    return (hasMiniBar ? miniBarHeight : 0) + count * statusBarHeight;
  }

  ensureReceiverReady(): boolean {
    const session = this.session.peek();
    if (session.connection === "connected") return true;
    this.#messages.showCastSnackBar(notReadyText(session));
    return false;
  }

  async castItemOptions(index: number): Promise<void> {
    if (!this.ensureReceiverReady()) return;
    this.#title.sources.start(find("mediaOptionsController"), index);
  }

  async castTorrent(cast: TorrentCast): Promise<boolean> {
    await this.#initializeCastLayer();
    // A receiver that breaks off while the torrent is read will be reached again
    const isReading = this.#attempts.isPreparing.peek() && this.#receiver.lastDevice !== null;
    // While something is prepared and the last device is known, a lost connection is let through
    // here: `ensureConnected` reaches the receiver again before sending. Otherwise the reading
    // status is cleared, so that it doesn't stay up for a cast that won't come.
    if (!isReading && !this.ensureReceiverReady()) {
      this.clearPreparationStatus();
      return false;
    }
    return this.#direct.castTorrent(cast);
  }

  async castLocalFile(cast: LocalFileCast): Promise<boolean> {
    await this.#initializeCastLayer();
    return this.ensureReceiverReady() && this.#direct.castLocalFile(cast);
  }

  async castOpenContent(source: TarvixDataSource, title: string): Promise<boolean> {
    await this.#initializeCastLayer();
    if (!this.ensureReceiverReady()) return false;
    // The imported function, not this method. Reading a torrent's metadata gets the signal of its
    // own attempt, so a cast begun meanwhile can end it.
    return castOpenContent(source, title, {
      ...{ direct: this.#direct, tracks: this.#parts.tracks, messages: this.#messages },
      readMetadata: (name) => this.#readMetadata(name),
      endReading: () => this.clearPreparationStatus(),
    });
  }

  switchToCastOption(index: number): void {
    this.#title.sources.switchTo(index);
  }

  cancelCastPreparation(): void {
    this.#title.sources.giveUp();
  }

  showTorrentReadingMetadata(title: string): void {
    this.#readMetadata(title);
  }

  clearPreparationStatus(): void {
    // A torrent that is held keeps its status and attempt. Otherwise only an attempt of kind
    // "torrent" is ended, so a title that has taken over in the meantime goes on.
    if (this.#torrent.isHeld) return;
    if (this.#attempts.current.peek()?.kind === "torrent") this.#attempts.end();
    this.#statuses.clearTorrent();
  }

  showPreparationStatus(phase: DownloadPreparationPhase, title: string, detail: string): void {
    this.#statuses.showDownload(phase, title, detail);
  }

  clearDownloadPreparation(): void {
    this.#statuses.clearDownload();
  }

  dispose(): void {
    // Listening stops first, so no report or refusal starts anything new during the rest.
    for (const stop of this.#stops) stop();
    void this.#progress.save();
    this.#title.sources.drop();
    void this.#torrent.release();
  }

  async #initializeCastLayer(): Promise<void> {
    // Set only after success, so a call after a failure tries again, and later ones return at
    // once.
    if (this.#castReady.peek()) return;
    try {
      await this.#parts.receivers.initialize();
      this.#castReady.value = true;
    } catch (error) {
      log(`Cast initialization failed: ${errorText(error)}`);
    }
  }

  /** The torrent engine leaves whatever it streams for it. */
  #readMetadata(title: string): AbortSignal {
    // The title goes before the new attempt begins, and the new status is shown after `release` is
    // called, because the held torrent works on the same status board.
    this.#title.sources.drop();
    const attempt = this.#attempts.begin("torrent");
    void this.#torrent.release();
    this.#statuses.showTorrent("readingMetadata", title);
    return attempt.signal;
  }

  #noteSession(state: CastSessionState): void {
    // Must be read before the receiver takes the new state, which replaces it.
    const previous = this.session.peek();
    const wasConnected = isSessionConnected(previous);
    this.#receiver.noteSession(state);
    if (!isSessionConnected(state)) this.#title.cancelRenewal();
    const attempt = this.#attempts.current.peek();
    // Without an attempt, a status still on show counts as preparing, so a loss at that moment is
    // judged like one during preparation.
    const isPreparing = attempt ? attempt.phase.peek() === "preparing" : this.castPreparation.peek() !== null;
    const loss = this.#loss.decide(state, wasConnected, isPreparing);
    this.connectionChanges.emit({
      connection: state.connection,
      previous: previous.connection,
      receiverName: state.device?.name.trim() || previous.device?.name.trim() || null,
      keepsPreparing: loss === "keepPreparing",
    });
    // Before the branches below: a failure or a loss saves the place and may go on from it, so
    // this report has to be in it by then.
    this.#progress.note(state);
    this.#lossNotice.note(state);
    // "stop" ends everything on the receiver, while any other loss leaves the attempt alone and
    // forgets only what belonged to the lost session. Without a loss, a film already playing is
    // taken up if nothing was begun here, then a late start of an earlier source is looked for,
    // and only what is left goes to the current attempt.
    if (loss === "stop") this.#endWithReceiver(previous);
    else if (loss) this.#forgetReceiverSession();
    else if (!this.#attempts.hasBegun && hasStarted(state)) {
      this.#title.sources.takeUp(state.media?.metadata.titleSources);
    } else if (!this.#title.sources.takeLateStart(state)) {
      attempt?.waiter?.note(state);
      if (attempt?.phase.peek() === "playing") this.#followPlayback(state, previous);
    }
  }

  /** The receiver has accepted the film. */
  #followPlayback(state: CastSessionState, previous: CastSessionState): void {
    const { playback } = state;
    // A failure counts only when it is new. Reports that repeat it would otherwise skip one source
    // each.
    if (playback === "playing" || playback === "paused") this.#statuses.noteReceiver(false);
    else if (playback === "buffering") this.#statuses.noteReceiver(true);
    else if (playback === "failed" && previous.playback !== "failed") this.#noteFailure(state);
  }

  #forgetReceiverSession(): void {
    this.#delivery.forgetNotice();
    this.#title.sources.forgetLate();
  }

  #noteFailure(state: CastSessionState): void {
    // Not null here: the only way in is through `#noteSession`, which has found the attempt
    // playing.
    const { kind } = this.#attempts.current.peek()!;
    void this.#progress.save();
    if (kind === "title") this.#title.goOnWithNext(state);
    else this.#endDirect(directFailureText(kind, state.failure));
  }

  #endDirect(text: string): void {
    this.#attempts.end();
    this.#statuses.clearCast();
    this.#messages.showCastSnackBar(text);
    void this.#torrent.release();
  }

  #noteRefusal(event: OriginAuthorizationFailure): void {
    const { leftMedia } = this.#parts.receivers;
    // Asked first, since a film that was left plays on without a connection and would be dropped
    // by the check below.
    if (leftMedia) return void this.#title.renewLeft(leftMedia);
    const attempt = this.#attempts.current.peek();
    if (!attempt || !this.sessionConnected.peek()) return;
    const failure = originRefusal(event);
    // With a waiter set, the refusal becomes its failure, and whoever awaits the start decides
    // what comes next. Once the film plays, a title gets a new address, whereas a file or torrent
    // ends with a message.
    if (attempt.waiter) attempt.waiter.fail(failure);
    else if (attempt.phase.peek() !== "playing") return;
    else if (attempt.kind === "title") void this.#title.renewAfterRefusal(attempt);
    else this.#endDirect(directFailureText(attempt.kind, failure));
  }

  /** The user left the receiver, or it is gone while it played. */
  #endWithReceiver(previous: CastSessionState): void {
    // Before the sources are stopped, because the offer to continue needs the attempt to be still
    // there and playing.
    if (previous.media) this.#lossNotice.end();
    // Without a last device `reconnectWhilePreparing` gives up at once, so a receiver that was
    // left isn't called back.
    this.#receiver.lastDevice = null;
    this.#forgetReceiverSession();
    this.#title.sources.stop();
    this.#statuses.clearCast();
    this.#messages.hideProxyNotice();
    void this.#progress.save();
    void this.#torrent.release();
  }

  /** A title that was open here when it went to the receiver. */
  #offerToContinue(position: number): SnackBarHandle | null {
    const attempt = this.#attempts.current.peek();
    const { progressId } = this.#progress;
    const { localPlayback, receivers } = this.#parts;
    const isPlayingTitle = attempt?.kind === "title" && attempt.phase.peek() === "playing";
    // Null for files and torrents, for a title that isn't playing yet, and for one that the player
    // here can't continue.
    if (!isPlayingTitle || !progressId || !localPlayback.canContinue(progressId)) return null;
    return this.#messages.showCastLossNotice(() => {
      // The notice may be pressed after something else was cast. Then the attempt is a different
      // one and is left running, and only the player here goes on.
      if (this.#attempts.current.peek() === attempt) {
        // Whatever it still does, nobody waits for the receiver any more
        this.#attempts.end();
        // The receiver may well be out of reach, so a failure to disconnect is passed over and
        // doesn't hold up playback here.
        receivers.disconnectCast().catch(() => {});
      }
      void localPlayback.continueAt(position);
    });
  }
}

/**
 * A blank name counts as none and gives the general wording, "Wait for the receiver connection to
 * finish."
 */
function notReadyText({ connection, device }: CastSessionState): string {
  const name = device?.name.trim();
  if (connection === "connecting") {
    return pick(
      `Espera a que termine la conexión con ${name || "el receptor"}.`,
      `Wait for the ${name ? `connection to ${name}` : "receiver connection"} to finish.`,
    );
  }
  if (connection === "reconnecting" || connection === "suspended") {
    return pick(
      `${name || "El receptor"} se está reconectando. Espera un momento.`,
      `${name || "The receiver"} is reconnecting. Wait a moment.`,
    );
  }
  // Reached in every other state, so also after a failed or ended connection.
  return pick(
    "Primero selecciona un receptor con el botón de la barra superior.",
    "First select a receiver using the button in the top bar.",
  );
}
