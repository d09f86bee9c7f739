/*
 * Passes events and errors to a set of listeners, synchronously and in the order in which they
 * began to listen. Nothing is stored, so a late listener hears no earlier event.
 */
import { errorText, log } from "../../shared/log.ts";
import type { EventStream } from "./cast_protocol_controller.ts";

interface Listener<T> {
  onEvent(event: T): void;
  onError?: ((error: unknown) => void) | undefined;
}

/** An `EventStream` with its source: whoever holds it tells all that listen. */
export class BroadcastStream<T> implements EventStream<T> {
  readonly #listeners = new Set<Listener<T>>();

  listen(onEvent: (event: T) => void, onError?: (error: unknown) => void): () => void {
    // A new object for each call: the same function listening twice is two entries, and each
    // returned function removes only its own.
    const listener = { onEvent, onError };
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  emit(event: T): void {
    this.#tell((listener) => listener.onEvent(event));
  }

  emitError(error: unknown): void {
    this.#tell((listener) => listener.onError?.(error));
  }

  /** One listener's fault keeps nothing from the others. */
  #tell(tellOne: (listener: Listener<T>) => void): void {
    // The copy fixes who is told: a listener added during the round waits for the next event.
    for (const listener of [...this.#listeners]) {
      try {
        tellOne(listener);
      } catch (error) {
        log(`A listener failed: ${errorText(error)}`, { name: "lumora_cast", level: 1000 });
      }
    }
  }
}
