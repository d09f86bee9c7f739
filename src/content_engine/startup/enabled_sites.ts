import type { AppStateController } from "../../app_state/app_state_controller.ts";
import { type CatalogueSite, catalogueSiteFromJson } from "../../shared/items/index.ts";
import { entriesOf, isJsonObject } from "../../shared/json/ordered_json.ts";
import { noteEngineFault } from "../requests/engine_fault.ts";

/** The sites that the engine wants shown, in its order. One that can't be read is left out. */
export function readEnabledSites(sites: unknown): CatalogueSite[] {
  if (!isJsonObject(sites)) throw new Error("The JavaScript runtime returned invalid sites.");
  const enabled = entriesOf(sites).flatMap(([id, value]) => {
    try {
      const site = catalogueSiteFromJson(value);
      return site.enabled ? [site] : [];
    } catch (error) {
      noteEngineFault(`The site ${id} was left out`, error);
      return [];
    }
  });
  if (enabled.length === 0) throw new Error("The JavaScript runtime returned no enabled sites.");
  return enabled;
}

/** The site chosen last stays the current one, as long as the engine offers it. */
export async function loadEnabledSites(state: AppStateController, sites: readonly CatalogueSite[]): Promise<void> {
  const stored = await state.box.get("currenSiteId");
  state.sites.clear();
  for (const site of sites) state.sites.set(site.id, site);
  const id = typeof stored === "string" ? stored : state.currentSite.value?.id;
  state.publishCurrentSite((id !== undefined && state.sites.get(id)) || null);
}
