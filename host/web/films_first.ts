import type { FilmSupply } from "../../src/shared/media_service/index.ts";
import { DownloadTurns } from "./download_turns.ts";

/** A torrent that is streamed. */
export interface FilmStream {
  /** "" as long as there is nothing to read. */
  readonly address: string;
  /** Less than its look-ahead is in hand. */
  readonly isShort: boolean;
}

interface Player {
  readonly address: string;
  readonly supply: FilmSupply;
  readonly toldAt: number;
}

const lookEveryMs = 500;
/** A page that fell asleep says nothing more. */
const longestSilenceMs = 20_000;
/** From the address of a stream to the first word of its player. */
const openingMs = 10_000;

/** Says whether a film that plays needs the line. Downloads wait then, whichever process they run in. */
export class FilmsFirst {
  readonly turns = new DownloadTurns();
  readonly #line: { readonly isKnownGone: boolean };
  readonly #players = new Map<string, Player>();
  /** By whoever streams them. */
  readonly #streams = new Map<object, FilmStream & { readonly since: number }>();
  /** Addresses of streams that receivers read. */
  readonly #received = new Map<object, string>();
  #timer: NodeJS.Timeout | undefined;

  constructor(line = { isKnownGone: false }) {
    this.#line = line;
  }

  /** To be told again and again while the film plays. */
  tellPlayer(player: string, address: string, supply: FilmSupply): void {
    this.#players.set(player, { address, supply, toldAt: performance.now() });
    this.#look();
  }

  forgetPlayer(player: string): void {
    if (this.#players.delete(player)) this.#look();
  }

  /** Null: it has ended. */
  tellStream(owner: object, stream: FilmStream | null): void {
    const before = this.#streams.get(owner);
    const since = before?.address === stream?.address ? before?.since : undefined;
    if (stream) this.#streams.set(owner, { ...stream, since: since ?? performance.now() });
    else this.#streams.delete(owner);
    this.#look();
  }

  /** A receiver, which says nothing itself, plays the stream until the answered function is called. */
  receive(address: string): () => void {
    const receiver = {};
    this.#received.set(receiver, address);
    return () => this.#received.delete(receiver);
  }

  close(): void {
    clearInterval(this.#timer);
  }

  #look(): void {
    const now = performance.now();
    for (const [name, { toldAt }] of this.#players) if (now - toldAt > longestSilenceMs) this.#players.delete(name);
    const isNeeded = this.#isNeeded(now);
    this.turns.waitsFor = !isNeeded ? null : this.#line.isKnownGone ? "connection" : "player";
    clearInterval(this.#timer);
    // Silence and the line are no news that anybody brings
    if (isNeeded) this.#timer = setInterval(() => this.#look(), lookEveryMs).unref();
  }

  #isNeeded(now: number): boolean {
    const streams = [...this.#streams.values()];
    // How much there is of a stream, its own process knows better than the player
    const isStream = (address: string) => streams.some((stream) => stream.address === address);
    return (
      streams.some((stream) => stream.isShort && this.#isWatched(stream, now)) ||
      [...this.#players.values()].some(({ address, supply }) => supply === "short" && !isStream(address))
    );
  }

  #isWatched({ address, since }: { readonly address: string; readonly since: number }, now: number): boolean {
    if (address === "" || [...this.#received.values()].includes(address)) return true;
    const players = [...this.#players.values()].filter((player) => player.address === address);
    return players.length === 0 ? now - since < openingMs : players.some(({ supply }) => supply !== "resting");
  }
}
