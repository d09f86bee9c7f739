import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { find, findOrNull } from "../../services/registry.ts";
import type { CatalogueSite } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { overlays, pick, showToast, TabController } from "../../ui_kit/index.ts";
import { confirmExit } from "../confirm_exit.ts";
import { requestFavHistCounts } from "../settings/cache_cleanup_controller.ts";

declare module "../../services/registry.ts" {
  interface Services {
    mainLayoutController: MainLayoutController;
  }
}

const mainLayoutRoute = "/mainlayout";

/** One more than there are destinations. */
const tabSlots = 5;
const siteChangeDelayMs = 200;
const tourDelayMs = 2000;

/** Of the screen around the four destinations on phones, tablets and desktops. */
export class MainLayoutController {
  readonly #appState = find("appStateController");
  readonly #tabs = new TabController(tabSlots, this.#appState.shellTabIndex.peek());
  readonly #selectedSiteIndex = signal(-1);
  readonly #reloading = signal(false);
  #sites = [...this.#appState.sites.values()];
  #isDisposed = false;
  readonly #stopShowingBar: () => void;

  /** In `sites`; -1 while none is selected. */
  readonly selectedSiteIndex: ReadonlySignal<number> = this.#selectedSiteIndex;
  /** The site that was chosen, until its catalogue takes the place of the one before; null otherwise. */
  readonly nextSiteId: ReadonlySignal<string | null> = computed(() => {
    const chosen = this.#sites[this.#selectedSiteIndex.value];
    const current = this.#appState.currentSite.value;
    return chosen && current && chosen.id !== current.id ? chosen.id : null;
  });
  readonly reloading: ReadonlySignal<boolean> = this.#reloading;
  /** The bottom bar is slid away. */
  readonly barHidden = signal(false);

  constructor() {
    log("init layout controller");
    this.#appState.shellTabController = this.#tabs;
    // A page too short to scroll could never bring it back.
    this.#stopShowingBar = this.#appState.shellTabIndex.subscribe(() => {
      this.barHidden.value = false;
    });
    requestFavHistCounts();
  }

  /** The enabled ones, in the engine's order. */
  get sites(): readonly CatalogueSite[] {
    return this.#sites;
  }

  /** To be called when the page shows. */
  ready(): void {
    this.restoreSelectedSite();
    void this.startTourIfDue();
  }

  goToTab(index: number): void {
    this.#appState.changeTab(index);
    this.barHidden.value = false;
  }

  /** The mark moves at once, the catalogue follows when the list has closed. */
  selectSite(index: number): void {
    const site = this.#sites[index];
    if (!site) return;
    this.#selectedSiteIndex.value = index;
    setTimeout(() => {
      log(`change index: ${index}`);
      this.#appState.setCurrentSite(site);
    }, siteChangeDelayMs);
  }

  /** The site chosen last; the first one when the engine doesn't offer it any more. */
  restoreSelectedSite(): void {
    const current = this.#appState.currentSite.value;
    const sameId = this.#sites.findIndex((site) => site.id === current?.id);
    const sameName = this.#sites.findIndex((site) => site.name === current?.name);
    const index = Math.max(sameId >= 0 ? sameId : sameName, 0);
    const site = this.#sites[index];
    if (!site) return;
    this.#appState.setCurrentSite(site);
    this.#selectedSiteIndex.value = index;
  }

  async openSearchScope(): Promise<void> {
    const { showSearchScopeSheet } = await import("../../catalogue/search/search_scope_sheet.tsx");
    await showSearchScopeSheet();
  }

  async openSitePicker(): Promise<void> {
    const { showSitePickerSheet } = await import("./site_picker/site_picker_sheet.tsx");
    await showSitePickerSheet(this);
  }

  /** Fetches the content engine anew; when that fails the one before goes on. */
  async reloadEngineAction(): Promise<void> {
    if (this.#reloading.value) return;
    this.#reloading.value = true;
    try {
      if (!(await find("contentEngineStartup").reloadEngineOnce())) {
        showReloadFailure();
        return;
      }
      this.#sites = [...this.#appState.sites.values()];
      this.restoreSelectedSite();
      this.#appState.homeReloadRequested.value = true;
    } catch (error) {
      log(`Engine reload action failed: ${errorText(error)}\n${error instanceof Error ? error.stack : ""}`);
      showReloadFailure();
    } finally {
      this.#reloading.value = false;
    }
  }

  /** True lets the page in front close. */
  handleBack(): boolean {
    const isMainLayout = find("navigator").currentRoute.value === mainLayoutRoute;
    log(`isEqual---->${isMainLayout}`);
    if (!isMainLayout) return true;
    if (this.#appState.shellTabIndex.value === 0) return confirmExit();
    this.goToTab(0);
    return false;
  }

  /** On a first run. A user who is already busy with a dialog or another page sees it at the next start. */
  async startTourIfDue(): Promise<void> {
    const box = findOrNull("persistentBox");
    if (this.#appState.isTv || !box) return;
    const seen = await box.get("assistantTourSeen");
    if (seen === true || seen === "true") return;
    await new Promise((waited) => setTimeout(waited, tourDelayMs));
    const { startGuidedTour } = await import("../tour/guided_tour.tsx");
    const isInFront = find("navigator").pages.value.at(-1)?.name === mainLayoutRoute;
    if (!this.#isDisposed && isInFront && !overlays.isAnyOpen.value) startGuidedTour();
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#stopShowingBar();
    this.#tabs.dispose();
  }
}

function showReloadFailure(): void {
  showToast(
    pick(
      "No se pudo actualizar el motor. Se conservó la versión anterior.",
      "Could not update the engine. The previous version was preserved.",
    ),
  );
}
