/*
 * Puts the site list into a bottom sheet and passes a choice on to the object it was given. The
 * sheet needs two members of that object, which the layout controller has.
 */
import type { ReadonlySignal } from "@preact/signals";
import { errorText, log } from "../../../shared/log.ts";
import { pick, showBottomSheet } from "../../../ui_kit/index.ts";
import { SitePickerList } from "./site_picker_list.tsx";

interface SiteChoice {
  /** -1 while none is selected. */
  readonly selectedSiteIndex: ReadonlySignal<number>;
  selectSite(index: number): void;
}

/** Offers the catalogue sites. Ends when the sheet is closed: false when that failed. */
export async function showSitePickerSheet(choice: SiteChoice): Promise<boolean> {
  try {
    await showBottomSheet({
      label: pick("Elige una opción", "Choose an option"),
      content: ({ close }) => (
        <SitePickerList
          selectedIndex={choice.selectedSiteIndex.value}
          onPick={(index) => choice.selectSite(index)}
          close={close}
        />
      ),
    }).result;
    // Says nothing about whether a site was picked; a choice has already gone through
    // selectSite().
    return true;
  } catch (error) {
    log(`The sites could not be shown: ${errorText(error)}`);
    return false;
  }
}
