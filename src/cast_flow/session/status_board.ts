/*
 * Holds up to three statuses, for the cast, a download and a torrent, in private signals whose
 * read-only views the screens follow. A status is replaced as a whole and never changed in place,
 * and null means that there is nothing to show. The setters build the new status from the one
 * before, so texts, phase or numbers that a call doesn't bring can live on until the status is
 * cleared.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import {
  noTorrentPeers,
  type TarvixTorrentPeerStats,
  type TarvixTorrentProgress,
} from "../../shared/torrent_status.ts";
import type {
  CastPreparationPhase,
  CastPreparationStatus,
  TorrentCastPhase,
  TorrentCastStatus,
} from "./cast_statuses.ts";

/** What the torrent engine is doing no longer matters then. */
const laterPhases: readonly TorrentCastPhase[] = [
  "preparingTracks",
  "sendingToReceiver",
  "receiverBuffering",
  "transmitting",
];

/** What the bars at the bottom of the screens tell. */
export class StatusBoard {
  readonly #cast = signal<CastPreparationStatus | null>(null);
  readonly #download = signal<CastPreparationStatus | null>(null);
  readonly #torrent = signal<TorrentCastStatus | null>(null);

  readonly cast: ReadonlySignal<CastPreparationStatus | null> = this.#cast;
  readonly download: ReadonlySignal<CastPreparationStatus | null> = this.#download;
  readonly torrent: ReadonlySignal<TorrentCastStatus | null> = this.#torrent;

  /** A blank title or detail keeps the one before. */
  showCast(phase: CastPreparationPhase, title = "", detail = "", counter: string | null = null): void {
    // Read with peek, since an effect that calls this would otherwise depend on the very signal it
    // sets. The counter isn't carried over: a call without one removes it.
    this.#cast.value = { ...textsOf(this.#cast.peek(), title, detail), phase, counter };
  }

  clearCast(): void {
    this.#cast.value = null;
  }

  showDownload(phase: CastPreparationPhase, title: string, detail: string): void {
    this.#download.value = { ...textsOf(this.#download.peek(), title, detail), phase, counter: null };
  }

  clearDownload(): void {
    this.#download.value = null;
  }

  /**
   * Begins anew at progress 0, whatever torrent was shown before.
   */
  showTorrent(phase: TorrentCastPhase, title: string, peers = noTorrentPeers): void {
    this.#torrent.value = { title, phase, progress: 0, ...statsOf(peers) };
  }

  /** Nothing when no torrent is shown. */
  setTorrentPhase(phase: TorrentCastPhase): void {
    const status = this.#torrent.peek();
    if (status) this.#torrent.value = { ...status, phase };
  }

  setTorrentPeers(peers: TarvixTorrentPeerStats): void {
    const status = this.#torrent.peek();
    if (status) this.#torrent.value = { ...status, ...statsOf(peers) };
  }

  /**
   * Unlike the two setters above, this also creates the status when none is shown.
   */
  setTorrentProgress(progress: TarvixTorrentProgress, title: string): void {
    const phase = torrentPhaseFor(progress, this.#torrent.peek()?.phase ?? null);
    this.#torrent.value = {
      title: progress.fileName || title,
      phase,
      progress: progress.progress,
      ...statsOf(progress),
    };
  }

  clearTorrent(): void {
    this.#torrent.value = null;
  }

  /** The receiver has taken the film: only its buffering is still worth a word. */
  noteReceiver(isBuffering: boolean): void {
    this.setTorrentPhase(isBuffering ? "receiverBuffering" : "transmitting");
    const status = this.#cast.peek();
    // Once cleared here, a later buffering doesn't bring the cast status back, because there is
    // none left to change.
    if (status) this.#cast.value = isBuffering ? { ...status, phase: "receiverBuffering" } : null;
  }
}

function textsOf(before: CastPreparationStatus | null, title: string, detail: string) {
  // With "Film" and "Source 1" shown, a call with " " and "Source 2" gives "Film" and "Source 2".
  // After a clear there is nothing to fall back on, so blanks stay blank.
  return { title: title.trim() || before?.title || "", detail: detail.trim() || before?.detail || "" };
}

function statsOf({ downloadSpeedBytes, connectedSeeders, connectedLeechers, knownPeers }: TarvixTorrentPeerStats) {
  return { downloadSpeed: downloadSpeedBytes, connectedSeeders, connectedLeechers, knownPeers };
}

function torrentPhaseFor({ state }: TarvixTorrentProgress, current: TorrentCastPhase | null): TorrentCastPhase {
  // Progress reports go on after the film has moved on: "transmitting" stays although the engine
  // reports "initializing".
  if (current && laterPhases.includes(current)) return current;
  switch (state) {
    case "resolvingMetadata":
      return "readingMetadata";
    case "initializing":
      return "connectingPeers";
    case "stopped":
      return "stopped";
    case "unknown":
      return current ?? "connectingPeers";
    default:
      return "preparingFragments";
  }
}
