import type { Packet } from "node-av/lib";

type Entry = { packet: Packet; timeMs: number };

/** Brings the packets of several streams into the order of their times: some containers store one long after another. */
export class PacketOrder {
  readonly #queues: Map<number, Entry[]>;
  readonly #longestDelayMs: number;
  #latestMs = Number.NEGATIVE_INFINITY;

  /** A stream that lags behind the others by more than the delay isn't waited for. */
  constructor(streams: readonly number[], longestDelayMs: number) {
    this.#queues = new Map(streams.map((index) => [index, []]));
    this.#longestDelayMs = longestDelayMs;
  }

  add(packet: Packet, timeMs: number): void {
    this.#queues.get(packet.streamIndex)?.push({ packet, timeMs });
    this.#latestMs = Math.max(this.#latestMs, timeMs);
  }

  /** The next packet, which is the caller's then; null when one may still come before it. */
  take(isLast: boolean): Packet | null {
    const queues = [...this.#queues.values()];
    const [earliest] = queues.filter((queue) => queue.length > 0).sort((a, b) => a[0]!.timeMs - b[0]!.timeMs);
    if (earliest === undefined) return null;
    const isComplete = queues.every((queue) => queue.length > 0);
    const isLate = this.#latestMs - earliest[0]!.timeMs > this.#longestDelayMs;
    return isLast || isComplete || isLate ? earliest.shift()!.packet : null;
  }

  /** Without a stream: all of them. */
  clear(stream?: number): void {
    for (const [index, queue] of this.#queues) {
      if (stream === undefined || stream === index) for (const { packet } of queue.splice(0)) packet.free();
    }
  }
}
