/*
 * Chooses between the full-screen player and the one on the page, makes each when it is first
 * needed and publishes both as signals. The first option that `canAutoPlaySource` turns down moves
 * the title to the page player; from then on the test is skipped, until `close` clears both.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { canAutoPlaySource } from "../../content_engine/options/option_facts.ts";
import { loadEnginePreference } from "../../player_kit/settings/engine_preference.ts";
import type { FullScreenPlayer } from "./full_screen_player.ts";
import type { PagePlayer } from "./page_player.ts";
import type { TitlePlayer } from "./title_player.ts";

interface PlayerMakers {
  readonly fullScreen: () => FullScreenPlayer;
  readonly onPage: () => PagePlayer;
}

/** The player that has the title. Once it is the one on the page, it stays that. */
export class PagePlayers {
  readonly #make: PlayerMakers;
  readonly #fullScreen = signal<FullScreenPlayer | null>(null);
  readonly #onPage = signal<PagePlayer | null>(null);

  readonly fullScreen: ReadonlySignal<FullScreenPlayer | null> = this.#fullScreen;
  readonly onPage: ReadonlySignal<PagePlayer | null> = this.#onPage;

  constructor(make: PlayerMakers) {
    this.#make = make;
  }

  get current(): TitlePlayer | null {
    return this.#onPage.peek() ?? this.#fullScreen.peek();
  }

  /** Fails when `signal` is aborted before. */
  async playerFor(option: InfoMedia, signal: AbortSignal): Promise<TitlePlayer> {
    const engine = await loadEnginePreference();
    // Checked after the wait, so that a request aborted meanwhile neither makes a player nor
    // closes one.
    signal.throwIfAborted();
    if (!this.#onPage.peek() && canAutoPlaySource(option, engine, false)) {
      this.#fullScreen.value ??= this.#make.fullScreen();
      return this.#fullScreen.value;
    }
    // Kept aside because the signal is cleared first: followers see the page player at once, while
    // the caller gets it only when the old one has closed.
    const before = this.#fullScreen.peek();
    this.#fullScreen.value = null;
    this.#onPage.value ??= this.#make.onPage();
    await before?.close();
    return this.#onPage.value;
  }

  /** Takes over one that plays already. */
  adopt(player: FullScreenPlayer): void {
    this.#fullScreen.value = player;
  }

  /** It plays on, and is somebody else's. */
  handOver(): void {
    // Only the reference goes; a later `close` no longer reaches that player.
    this.#fullScreen.value = null;
  }

  async close(): Promise<void> {
    const players = [this.#fullScreen.peek(), this.#onPage.peek()];
    await Promise.all(players.map((player) => player?.close()));
    // Cleared after both have closed; when a close fails, the signals keep their players.
    this.#fullScreen.value = null;
    this.#onPage.value = null;
  }
}
