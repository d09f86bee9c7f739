import { type ReadonlySignal, signal } from "@preact/signals";
import { log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";

/**
 * What the page is doing. "switching": on the way from a source that failed to another one. "failedAll": every source was
 * tried; "failedManual": the one that the viewer chose can't be played.
 */
export type PlaybackPhase = "idle" | "loading" | "buffering" | "playing" | "switching" | "failedAll" | "failedManual";

export function isFailed(phase: PlaybackPhase): boolean {
  return phase === "failedAll" || phase === "failedManual";
}

/** What viewer and player are told of the playback. */
export class PlaybackStatus {
  readonly #phase = signal<PlaybackPhase>("idle");
  readonly #errorDetail = signal<string | null>(null);
  readonly #line = signal(pick("Buscando una fuente disponible…", "Looking for a source that is available…"));

  readonly phase: ReadonlySignal<PlaybackPhase> = this.#phase;
  readonly errorDetail: ReadonlySignal<string | null> = this.#errorDetail;
  readonly line: ReadonlySignal<string> = this.#line;

  enter(phase: PlaybackPhase): void {
    const before = this.#phase.peek();
    if (phase === before) return;
    this.#phase.value = phase;
    log(`${before} -> ${phase}`, { name: "PlayerPage" });
  }

  tell(line: string): void {
    this.#line.value = line;
  }

  /** Why something failed. */
  explain(reason: string | null): void {
    this.#errorDetail.value = reason;
  }
}
