import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { StartWaiter } from "./start_waiter.ts";

/** What is cast. Only a title has other sources to try. */
export type CastKind = "title" | "torrent" | "file" | "openContent";

/** "sending": the receiver was given the film and hasn't started yet. */
type CastPhase = "preparing" | "sending" | "playing";

/** One try to have something played on the receiver. */
export class CastAttempt {
  readonly kind: CastKind;
  readonly #over = new AbortController();
  readonly #phase = signal<CastPhase>("preparing");
  #waiter: StartWaiter | null = null;

  readonly phase: ReadonlySignal<CastPhase> = this.#phase;
  /** Aborted as soon as something else is wanted: whatever it still does must end without effect. */
  readonly signal = this.#over.signal;

  constructor(kind: CastKind) {
    this.kind = kind;
  }

  /** While the receiver is awaited. */
  get waiter(): StartWaiter | null {
    return this.#phase.peek() === "sending" ? this.#waiter : null;
  }

  /** Also for a second load of the same try. */
  waitFor(waiter: StartWaiter): void {
    this.#waiter?.end();
    this.#waiter = waiter;
    this.#phase.value = "sending";
  }

  noteStart(): void {
    this.#phase.value = "playing";
  }

  end(): void {
    this.#over.abort();
    this.#waiter?.end();
  }
}

/** One attempt at a time; a newer one ends the one before. */
export class CastAttempts {
  readonly #current = signal<CastAttempt | null>(null);
  #hasBegun = false;

  readonly current: ReadonlySignal<CastAttempt | null> = this.#current;
  readonly isPreparing = computed(() => {
    const phase = this.#current.value?.phase.value;
    return phase === "preparing" || phase === "sending";
  });

  /** Whether this page has sent, or tried to send, anything. */
  get hasBegun(): boolean {
    return this.#hasBegun;
  }

  begin(kind: CastKind): CastAttempt {
    this.#hasBegun = true;
    this.end();
    const attempt = new CastAttempt(kind);
    this.#current.value = attempt;
    return attempt;
  }

  /** A receiver that plays goes on. */
  end(): void {
    const attempt = this.#current.peek();
    this.#current.value = null;
    attempt?.end();
  }
}
