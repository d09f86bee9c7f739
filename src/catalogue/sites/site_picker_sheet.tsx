/*
 * Opens a sheet with the list of sites and waits for its end. A pick goes straight to the
 * controller, so true doesn't mean that a site was chosen.
 */
import type { MainLayoutController } from "../../app/main_layout/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick, SitePickerList, showBottomSheet } from "../../ui_kit/index.ts";

/** Offers the catalogue sites. Ends when the sheet is closed: false when that failed. */
export async function showSitePickerSheet(controller: MainLayoutController): Promise<boolean> {
  try {
    // Awaiting `result` inside the `try` turns a later failure of the sheet into false, too.
    await showBottomSheet({
      label: pick("Elige una opción", "Choose an option"),
      content: ({ close }) => (
        <SitePickerList
          selectedIndex={controller.selectedSiteIndex.value}
          onPick={(index) => controller.selectSite(index)}
          close={close}
        />
      ),
    }).result;
    return true;
  } catch (error) {
    log(`The sites could not be shown: ${errorText(error)}`);
    return false;
  }
}
