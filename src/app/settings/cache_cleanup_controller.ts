import { type ReadonlySignal, signal } from "@preact/signals";
import { send, signalStream } from "../../core_bridge/index.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import { pick, showConfirmDialog } from "../../ui_kit/index.ts";

declare module "../../services/registry.ts" {
  interface Services {
    cacheCleanupController: CacheCleanupController;
  }
}

export type ClearableList = "favs" | "hist";

/** Asks the core how long both lists are; `CacheCleanupController` holds the answers. */
export function requestFavHistCounts(): void {
  send("GetFavLengthReq", {});
  send("GetHistLengthReq", {});
}

/** Empties the lists of favourites and history. */
export class CacheCleanupController {
  readonly #box = find("persistentBox");
  readonly #state = find("appStateController");
  readonly #isBusy = signal(false);
  readonly #counts = { favs: signal(0), hist: signal(0) };
  readonly #stops = [
    signalStream("GetFavLengthResp").listen(({ count }) => void (this.#counts.favs.value = count)),
    signalStream("GetHistLengthResp").listen(({ count }) => void (this.#counts.hist.value = count)),
  ];

  readonly isBusy: ReadonlySignal<boolean> = this.#isBusy;
  /** As the core last answered, whoever asked. */
  readonly counts: Readonly<Record<ClearableList, ReadonlySignal<number>>> = this.#counts;

  /** `count` is the number of entries that the user saw. Ends when the question is closed. */
  async confirmAndClearList(list: ClearableList, count: number): Promise<void> {
    const dialog = showConfirmDialog({
      isTv: this.#state.isTv,
      confirmLabel: () => pick("Eliminar", "Delete"),
      message: () =>
        pick(`¿Eliminar ${count} elementos de ${labelOf(list)}?`, `Delete ${count} items from ${labelOf(list)}?`),
      isDangerous: true,
      onConfirm: (close) => this.runClearList(list, close),
    });
    await dialog.result;
  }

  /** Closes the question only when the list is empty. A second call while one runs does nothing. */
  async runClearList(list: ClearableList, close: () => void): Promise<void> {
    if (this.#isBusy.value) return;
    this.#isBusy.value = true;
    const isCleared = await this.#box.clear(list);
    this.#isBusy.value = false;
    if (!isCleared) {
      log(`No se pudo limpiar ${labelOf(list)}.`);
      return;
    }
    requestFavHistCounts();
    close();
  }

  dispose(): void {
    for (const stop of this.#stops) stop();
  }
}

function labelOf(list: ClearableList): string {
  return list === "favs" ? pick("Favoritos", "Favorites") : pick("Historial", "History");
}

/** Of the control that empties the list. */
export function clearLabel(list: ClearableList, count: number): string {
  if (list === "favs") {
    return count > 0
      ? pick(`Eliminar ${counted(count, "favorito")}`, `Delete ${counted(count, "favorite")}`)
      : pick("No hay favoritos", "No favorites");
  }
  return count > 0
    ? pick(
        `Eliminar ${counted(count, "elemento")} del historial`,
        `Delete ${count} history ${count === 1 ? "entry" : "entries"}`,
      )
    : pick("No hay historial", "No history");
}

function counted(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? "" : "s"}`;
}
