/*
 * Gets from the controller's options to one chosen index, either through a sheet or by waiting for
 * the first arrivals. Both ways return null when nothing is to be played, and they cancel the
 * running request themselves when the user has turned away.
 */
import { rememberPageInFront } from "../../navigation/index.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick, showBottomSheet, showSnackBar, showToast } from "../../ui_kit/index.ts";
import type { MediaOptionsController } from "../options/media_options_controller.ts";
import { PlayOptionsSheet } from "./play_options_sheet.tsx";

/** A wait that is shorter needs no word. */
const quietMs = 400;

/**
 * Has the user choose how to play the current title, or takes the first way that is found, as the settings say. Ends
 * with the choice; `choose` isn't called when there is none.
 */
export async function openPlayOptions(choose: (index: number, item: ItemBox) => void, bottomInset = 0): Promise<void> {
  const controller = find("mediaOptionsController");
  const { item } = controller;
  if (!item) {
    showToast("😞 No se pudo identificar el elemento a reproducir");
    return;
  }
  // Options that are already there are offered again without asking the engine.
  if (controller.options.value.length === 0) controller.requestPlayOptions();
  const index = find("appStateController").choiceOpt.value
    ? await chooseFromSheet(controller, item, bottomInset)
    : await takeFirst(controller, bottomInset);
  // Another title may have been set during the wait; the index would then point into the wrong
  // list.
  if (index !== null && controller.item === item) choose(index, item);
}

async function chooseFromSheet(
  controller: MediaOptionsController,
  item: ItemBox,
  bottomInset: number,
): Promise<number | null> {
  const index = await showBottomSheet<number>({
    label: pick("Elige una fuente", "Choose a source"),
    bottomInset,
    content: ({ close }) => <PlayOptionsSheet controller={controller} item={item} choose={close} />,
  }).result;
  // After a change of title the running request belongs to the new one and must go on.
  if (index === null && controller.item === item) controller.cancelPlayOptions();
  return index;
}

async function takeFirst(controller: MediaOptionsController, bottomInset: number): Promise<number | null> {
  // Taken before the wait, to be compared once the options are there.
  const isPageOpen = rememberPageInFront();
  let notice: { close(): void } | null = null;
  const timer = setTimeout(() => {
    const text = pick("Buscando fuentes...", "Looking for sources...");
    // Cancelling drops the request, which makes `firstOptions` below end with null.
    const action = { label: pick("Cancelar", "Cancel"), run: () => controller.cancelPlayOptions() };
    notice = showSnackBar({ text, action, spinner: true, keep: true, bottomInset });
  }, quietMs);
  const options = await controller.firstOptions();
  clearTimeout(timer);
  // The cast is needed because TypeScript doesn't see the assignment inside the timer's callback
  // and takes `notice` for null.
  (notice as { close(): void } | null)?.close();

  // Null means given up or replaced, which needs no message; an empty list means that the search
  // found nothing, which is told below.
  if (!options) return null;
  if (!isPageOpen()) {
    controller.cancelPlayOptions();
    return null;
  }
  if (options.length > 0) return 0;
  showToast("😞 No se encontraron fuentes de video");
  return null;
}
