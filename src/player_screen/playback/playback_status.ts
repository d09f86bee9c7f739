import { type ReadonlySignal, signal } from "@preact/signals";
import { log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";

/**
 * What the page is doing. "switching": on the way from a source that failed to another one. "failedAll": every source was
 * tried; "failedManual": the one that the viewer chose can't be played.
 */
export type PlaybackPhase = "idle" | "loading" | "buffering" | "playing" | "switching" | "failedAll" | "failedManual";

/** "restarted": by the viewer, who has seen the failure. */
export type PlaybackStep =
  "trying" | "restarted" | "started" | "playing" | "waiting" | "switching" | "exhausted" | "refused";

export function isFailed(phase: PlaybackPhase): boolean {
  return phase === "failedAll" || phase === "failedManual";
}

/** A failure stays until something else is tried; on the way to another source, only its start counts. */
export function phaseAfter(phase: PlaybackPhase, step: PlaybackStep): PlaybackPhase {
  if (step === "trying") return phase === "switching" ? phase : "loading";
  if (step === "restarted") return "loading";
  if (step === "exhausted") return "failedAll";
  if (step === "refused") return "failedManual";
  if (isFailed(phase)) return phase;
  if (step === "started") return "playing";
  if (step === "switching" || phase === "switching") return "switching";
  if (step === "waiting") return phase === "loading" ? phase : "buffering";
  return "playing";
}

/** What viewer and player are told of the playback. */
export class PlaybackStatus {
  readonly #phase = signal<PlaybackPhase>("idle");
  readonly #errorDetail = signal<string | null>(null);
  readonly #line = signal(pick("Buscando una fuente disponible…", "Looking for a source that is available…"));

  readonly phase: ReadonlySignal<PlaybackPhase> = this.#phase;
  readonly errorDetail: ReadonlySignal<string | null> = this.#errorDetail;
  readonly line: ReadonlySignal<string> = this.#line;

  note(step: PlaybackStep): void {
    const before = this.#phase.peek();
    this.#phase.value = phaseAfter(before, step);
    if (this.#phase.peek() !== before) log(`${before} -> ${this.#phase.peek()}`, { name: "PlayerPage" });
  }

  tell(line: string): void {
    this.#line.value = line;
  }

  /** Why something failed. */
  explain(reason: string | null): void {
    this.#errorDetail.value = reason;
  }
}
