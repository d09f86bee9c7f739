import { effect, type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import type { FullScreenPlayer } from "../players/full_screen_player.ts";

/**
 * Leads the application above the full-screen player while one of its pages, sheets or a dialog of the engine needs the
 * viewer.
 */
export class AppInFront {
  readonly #needs = signal(0);
  readonly #stop: () => void;

  /** `pageKey`: of the page that the player covers. `isPending`: what plays next brings the player back by itself. */
  constructor(pageKey: string, player: ReadonlySignal<FullScreenPlayer | null>, isPending: ReadonlySignal<boolean>) {
    const { pages } = find("navigator");
    const { openPageDialogs } = find("engineActionService");
    this.#stop = effect(() => {
      const open = player.value;
      if (!open?.isOpen.value || open.isMini.value) return;
      const isCovered = pages.value.at(-1)?.key !== pageKey;
      const isNeeded = isCovered || openPageDialogs.value > 0 || this.#needs.value > 0;
      if (isNeeded && !open.isBehind.value) void open.showApp();
      else if (!isNeeded && open.isBehind.value && !isPending.value) void open.comeBack();
    });
  }

  /** Until the action has ended. */
  async during<T>(action: () => Promise<T>): Promise<T> {
    this.#needs.value++;
    try {
      return await action();
    } finally {
      this.#needs.value--;
    }
  }

  dispose(): void {
    this.#stop();
  }
}
