import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick, showBottomSheet, showSnackBar, showToast } from "../../ui_kit/index.ts";
import { noSourcesText, PlayOptionsSheet } from "./play_options_sheet.tsx";

/** A wait that is shorter needs no word. */
const quietMs = 400;

/**
 * Has the user choose how to play the current title, or takes the first way that is found, as the settings say. Ends
 * when the sheet for it is open, or the search is over; `choose` isn't called when nothing is chosen.
 */
export async function openPlayOptions(choose: (index: number, item: ItemBox) => void, bottomInset = 0): Promise<void> {
  const controller = find("mediaOptionsController");
  const { item } = controller;
  if (!item) {
    showToast(
      `😞 ${pick("No se pudo identificar el elemento a reproducir", "The item to play could not be identified")}`,
    );
    return;
  }
  if (controller.options.value.length === 0) controller.requestPlayOptions();
  if (!find("appStateController").choiceOpt.value) {
    if (await isFirstFound(controller, bottomInset)) choose(0, item);
    return;
  }
  const sheet = showBottomSheet<number>({
    label: pick("Elige una fuente", "Choose a source"),
    scrollsInside: true,
    bottomInset,
    content: ({ close }) => <PlayOptionsSheet controller={controller} item={item} choose={close} />,
  });
  void sheet.result.then((index) => {
    if (controller.item !== item) return;
    if (index === null) controller.cancelPlayOptions();
    else choose(index, item);
  });
}

/** False also when the search was given up, or another title's took its place. */
async function isFirstFound(controller: MediaOptionsController, bottomInset: number): Promise<boolean> {
  const isPageOpen = rememberPageInFront();
  let notice: { close(): void } | null = null;
  const timer = setTimeout(() => {
    const text = pick("Buscando fuentes...", "Looking for sources...");
    const action = { label: pick("Cancelar", "Cancel"), run: () => controller.cancelPlayOptions() };
    notice = showSnackBar({ text, action, spinner: true, keep: true, bottomInset });
  }, quietMs);
  const options = await controller.firstOptions();
  clearTimeout(timer);
  (notice as { close(): void } | null)?.close();

  if (!options) return false;
  if (!isPageOpen()) {
    controller.cancelPlayOptions();
    return false;
  }
  if (options.length === 0) showToast(`😞 ${noSourcesText()}`);
  return options.length > 0;
}
