import type { MainLayoutController } from "../../app/main_layout/index.ts";
import { pick, SitePickerList, showBottomSheet } from "../../ui_kit/index.ts";

/** Offers the catalogue sites. Ends when the sheet is closed. */
export async function showSitePickerSheet(controller: MainLayoutController): Promise<void> {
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
}
