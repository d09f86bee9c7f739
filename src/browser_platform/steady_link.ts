import { type ReadonlySignal, signal } from "@preact/signals";
import { ConnectionLostError, SteadyWire } from "../shared/host_protocol/index.ts";
import { linkCodes } from "../shared/host_protocol/link_codes.ts";

/** "replaced": another page took over. "forgotten": the host doesn't know this page, whose work there has ended. */
type LinkEnd = "replaced" | "forgotten";

const lookMs = 1000;
/** The host is heard every 20 s at least. */
const longestSilenceMs = 50_000;
/** Counted in looks, of which a sleeping page has none. */
const patience = { connecting: 5, beforeNews: 6 };

/**
 * The line to the host. Sockets break when a device sleeps or changes its network; the next one goes on where the last
 * one ended, and nobody notices.
 */
export class SteadyLink {
  readonly #address: URL;
  readonly #key: string;
  readonly #wire: SteadyWire;
  readonly #isSilent = signal(false);
  readonly #opened = Promise.withResolvers<void>();
  readonly #ended = Promise.withResolvers<LinkEnd>();
  readonly #looking: ReturnType<typeof setInterval>;
  #socket: WebSocket | null = null;
  #wasOpen = false;
  #isLeaving = false;
  #heardAt = 0;
  /** Looks since the socket was opened, and since the host was lost. */
  #looks = { connecting: 0, missing: 0 };

  constructor(address: URL, key: string, deliver: (message: string | Uint8Array) => void) {
    this.#address = new URL(address);
    this.#address.searchParams.set("page", Array.from(crypto.getRandomValues(new Uint32Array(4))).join("-"));
    this.#key = key;
    this.#wire = new SteadyWire(deliver);
    this.#looking = setInterval(() => this.#look(), lookMs);
    this.#open();
  }

  /** Fails when the host doesn't answer the first time. */
  get opened(): Promise<void> {
    return this.#opened.promise;
  }

  get ended(): Promise<LinkEnd> {
    return this.#ended.promise;
  }

  /** Whether the host has not answered for some seconds. */
  get isSilent(): ReadonlySignal<boolean> {
    return this.#isSilent;
  }

  send(message: string | Uint8Array<ArrayBuffer>): void {
    this.#wire.send(message);
  }

  /** Ends with its socket, which the host is about to close. */
  leave(): void {
    this.#isLeaving = true;
  }

  close(): void {
    clearInterval(this.#looking);
    this.#drop();
    this.#isSilent.value = false;
  }

  #open(): void {
    const socket = new WebSocket(this.#address, this.#key);
    socket.binaryType = "arraybuffer";
    this.#socket = socket;
    this.#looks.connecting = 0;
    socket.onopen = () => this.#wire.connect((message) => socket.readyState === socket.OPEN && socket.send(message));
    socket.onmessage = ({ data }) => this.#hear(typeof data === "string" ? data : new Uint8Array(data));
    socket.onclose = ({ code }) => this.#lose(code);
  }

  #hear(message: string | Uint8Array): void {
    this.#heardAt = Date.now();
    this.#wire.receive(message);
    if (!this.#wire.isSettled) return;
    this.#looks.missing = 0;
    this.#isSilent.value = false;
    if (this.#wasOpen) return;
    this.#wasOpen = true;
    this.#address.searchParams.set("back", "1");
    this.#opened.resolve();
  }

  #lose(code: number): void {
    const wasInUse = this.#wire.isSettled;
    this.#drop(linkCodes.givenUp);
    if (!this.#wasOpen) {
      this.close();
      this.#opened.reject(new ConnectionLostError());
    } else if (code === linkCodes.replaced || code === linkCodes.forgotten) {
      this.close();
      this.#ended.resolve(code === linkCodes.replaced ? "replaced" : "forgotten");
    } else if (this.#isLeaving) {
      this.close();
    } else if (wasInUse) {
      this.#open();
    }
  }

  #drop(code?: number): void {
    const socket = this.#socket;
    this.#socket = null;
    this.#wire.disconnect();
    if (!socket) return;
    socket.onopen = socket.onmessage = socket.onclose = null;
    socket.close(code);
  }

  #look(): void {
    if (this.#wire.isSettled && this.#socket?.readyState === WebSocket.OPEN) {
      if (Date.now() - this.#heardAt < longestSilenceMs) return;
      this.#drop(linkCodes.givenUp);
    }
    if (!this.#wasOpen) return;
    if (document.visibilityState === "visible") this.#looks.missing++;
    if (this.#looks.missing >= patience.beforeNews) this.#isSilent.value = true;
    if (this.#socket && ++this.#looks.connecting < patience.connecting) return;
    this.#drop(linkCodes.givenUp);
    this.#open();
  }
}
