import { effect } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { resumeNativePlayer, showAppOverNativePlayer } from "./native_player_client.ts";

/** Leads the application above the full-screen player while one of its pages or a dialog of the engine needs the viewer. */
export class AppInFront {
  readonly #isPending: () => boolean;
  readonly #pages = find("navigator").pages;
  readonly #openDialogs = find("engineActionService").openPageDialogs;
  /** Key of the page that the player covers; null while it shows as a mini window, which covers none. */
  #coveredPage: string | null;
  /** Null until the player is open. */
  #inFront: "app" | "player" | null = null;

  /** `isPending`: something else is about to play, and with it the player comes back by itself. */
  constructor(coveredPage: string, isPending: () => boolean) {
    this.#coveredPage = coveredPage;
    this.#isPending = isPending;
  }

  /** Until the answered function is called. */
  follow(): () => void {
    return effect(() => {
      if (this.#isNeeded) this.#showApp();
      else if (!this.#isPending()) this.showPlayer();
    });
  }

  /** A medium was opened, which brought the player to the front. */
  playerCame(): void {
    this.#inFront = "player";
    if (this.#isNeeded) this.#showApp();
  }

  setMini(isMini: boolean): void {
    this.#coveredPage = isMini ? null : this.#frontPage;
  }

  /** Nothing else is going to play. */
  showPlayer(): void {
    if (this.#inFront !== "app" || this.#isNeeded) return;
    this.#inFront = "player";
    void resumeNativePlayer().catch(() => {});
  }

  get #frontPage(): string | null {
    return this.#pages.value.at(-1)?.key ?? null;
  }

  get #isNeeded(): boolean {
    const hasDialog = this.#openDialogs.value > 0;
    const isPageOpened = this.#frontPage !== this.#coveredPage;
    return this.#coveredPage !== null && (hasDialog || isPageOpened);
  }

  #showApp(): void {
    if (this.#inFront !== "player") return;
    this.#inFront = "app";
    void showAppOverNativePlayer().catch(() => {});
  }
}
