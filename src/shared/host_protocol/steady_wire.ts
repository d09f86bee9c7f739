import type { Wire } from "./peer.ts";

type Message = string | Uint8Array<ArrayBuffer>;

/** How many messages, and characters or bytes, the other end may have to keep before it is told that they came. */
const confirmEvery = { messages: 64, size: 1024 * 1024 };

const countMark = "#";

/**
 * A wire that outlives its sockets: what was lost with one of them is sent again over the next, in order and once. Both
 * ends begin each socket with the number of messages that they have received so far.
 */
export class SteadyWire implements Wire {
  readonly #deliver: (message: string | Uint8Array) => void;
  #transmit: ((message: Message) => void) | null = null;
  /** Whether the other end has said what it has, so that it can get the rest. */
  #isSettled = false;
  #kept: Message[] = [];
  #keptSize = 0;
  /** Messages that the other end has confirmed. */
  #confirmed = 0;
  #received = 0;
  #unconfirmed = { messages: 0, size: 0 };

  constructor(deliver: (message: string | Uint8Array) => void) {
    this.#deliver = deliver;
  }

  /** In characters and bytes, of what the other end has not confirmed. */
  get keptSize(): number {
    return this.#keptSize;
  }

  /** Whether both ends know what the other one has. */
  get isSettled(): boolean {
    return this.#isSettled;
  }

  /** Goes on over a new socket, which has to be open. */
  connect(transmit: (message: Message) => void): void {
    this.#transmit = transmit;
    this.#isSettled = false;
    this.confirm();
  }

  disconnect(): void {
    this.#transmit = null;
    this.#isSettled = false;
  }

  /** Tells the other end what has come; without news, only that this end is there. */
  confirm(): void {
    this.#unconfirmed = { messages: 0, size: 0 };
    this.#transmit?.(`${countMark}${this.#received}`);
  }

  send(message: Message): void {
    this.#kept.push(message);
    this.#keptSize += message.length;
    if (this.#isSettled) this.#transmit?.(message);
  }

  /** Takes what came over the socket. */
  receive(message: string | Uint8Array): void {
    if (typeof message === "string" && message.startsWith(countMark)) {
      this.#forget(Number(message.slice(countMark.length)));
      return;
    }
    this.#received++;
    this.#unconfirmed.messages++;
    this.#unconfirmed.size += message.length;
    const { messages, size } = this.#unconfirmed;
    if (messages >= confirmEvery.messages || size >= confirmEvery.size) this.confirm();
    this.#deliver(message);
  }

  #forget(count: number): void {
    const news = count - this.#confirmed;
    if (!(news >= 0 && news <= this.#kept.length)) return;
    for (const message of this.#kept.splice(0, news)) this.#keptSize -= message.length;
    this.#confirmed = count;
    if (this.#isSettled) return;
    this.#isSettled = true;
    for (const message of [...this.#kept]) this.#transmit?.(message);
  }
}
