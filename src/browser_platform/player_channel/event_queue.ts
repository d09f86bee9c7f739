import type { KeyedPlayerEvent } from "../../shared/channels/player.ts";
import type { PlatformError, StreamListener } from "../../shared/host_protocol/index.ts";

/** Events of one player; what happens before anybody listens waits for the first listener. */
export class EventQueue {
  readonly #listeners = new Set<StreamListener<KeyedPlayerEvent>>();
  #waiting: ((listener: StreamListener<KeyedPlayerEvent>) => void)[] = [];

  readonly listen = (listener: StreamListener<KeyedPlayerEvent>): (() => void) => {
    this.#listeners.add(listener);
    const waiting = this.#waiting;
    this.#waiting = [];
    // Whoever listens must first have the function that ends it
    queueMicrotask(() => waiting.forEach((tell) => void tell(listener)));
    return () => this.#listeners.delete(listener);
  };

  send(event: KeyedPlayerEvent): void {
    this.#tell((listener) => listener.data(event));
  }

  sendError(error: PlatformError): void {
    this.#tell((listener) => listener.error?.(error));
  }

  #tell(tell: (listener: StreamListener<KeyedPlayerEvent>) => void): void {
    if (this.#listeners.size === 0) this.#waiting.push(tell);
    else for (const listener of [...this.#listeners]) tell(listener);
  }
}
