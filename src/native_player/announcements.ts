/*
 * Holds the news about the playing film in signals that the controls can read: the status, torrent
 * numbers, episode steps and a passing message. Changes go through the methods, while readers get
 * the same signals under a read-only type.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { NativePlayerLaunch, NativePlayerStatus, NativeTorrentStats } from "../shared/native_player.ts";

export type EpisodeSteps = { hasPrevious: boolean; hasNext: boolean };

const messageMs = 3500;
const noStatus: NativePlayerStatus = { phase: "none" };

/** What the application tells of the film while it plays, for the controls to show. */
export class Announcements {
  readonly #status = signal(noStatus);
  readonly #torrentStats = signal<NativeTorrentStats | null>(null);
  readonly #episodeSteps = signal<EpisodeSteps>({ hasPrevious: false, hasNext: false });
  readonly #message = signal<string | null>(null);
  #messageTimer = 0;

  readonly status: ReadonlySignal<NativePlayerStatus> = this.#status;
  readonly torrentStats: ReadonlySignal<NativeTorrentStats | null> = this.#torrentStats;
  readonly episodeSteps: ReadonlySignal<EpisodeSteps> = this.#episodeSteps;
  /** Gone after a moment. */
  readonly message: ReadonlySignal<string | null> = this.#message;

  /** For a new medium. */
  reset({ hasPreviousEpisode, hasNextEpisode }: NativePlayerLaunch): void {
    // The message isn't touched, so one that shows now stays until its own time is up.
    this.clearStatus();
    this.#torrentStats.value = null;
    this.#episodeSteps.value = { hasPrevious: hasPreviousEpisode, hasNext: hasNextEpisode };
  }

  clearStatus(): void {
    this.#status.value = noStatus;
  }

  setStatus(status: NativePlayerStatus): void {
    this.#status.value = status;
    // What was said before no longer holds
    if (status.phase === "failed") this.#message.value = null;
  }

  setTorrentStats(stats: NativeTorrentStats): void {
    this.#torrentStats.value = stats;
  }

  setEpisodeSteps(steps: EpisodeSteps): void {
    this.#episodeSteps.value = steps;
  }

  showMessage(text: string): void {
    // Otherwise the timer of the earlier message would take this one away too soon. With messages
    // at 0 and 3000 ms, the second would go at 3500 instead of 6500.
    clearTimeout(this.#messageTimer);
    this.#message.value = text;
    this.#messageTimer = window.setTimeout(() => {
      this.#message.value = null;
    }, messageMs);
  }
}
