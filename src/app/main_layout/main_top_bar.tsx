/*
 * Shows the site selector and the actions beside it. Both kinds of device refresh the engine and
 * open the search through the layout controller; a TV adds the choice of the interface mode, other
 * devices add casting. The spans with data-tour mark the places that the guided tour can point at.
 */
import { CastAction } from "../../cast_flow/views/cast_action.tsx";
import { find } from "../../services/registry.ts";
import { ActionButton, ActionGroup, PillButton, pick, RefreshIcon, SearchIcon, TvIcon } from "../../ui_kit/index.ts";
import { chooseUiMode } from "../settings/choose_ui_mode.tsx";
import { tourKeyFor } from "../tour/tour_targets.ts";
import { SiteSelectorChip } from "./site_picker/site_selector_chip.tsx";
import "./main_top_bar.css";

/** Above the home catalogue. */
export function MainTopBar() {
  const controller = find("mainLayoutController");
  const { isTv } = find("appStateController");
  // Read while rendering, so the refresh button turns busy and back by itself. A tap in the
  // meantime does nothing, as the controller ignores a second reload.
  const isReloading = controller.reloading.value;
  // Shared by both looks: the TV buttons take the whole object, the pill buttons take the label as
  // their name.
  const reload = { label: pick("Actualizar", "Refresh"), onTap: () => void controller.reloadEngineAction() };
  const search = { label: pick("Buscar", "Search"), onTap: () => void controller.openSearchScope() };
  return (
    <header class="main-top-bar" data-focus-group="last">
      <SiteSelectorChip />
      <div class="main-top-bar__actions">
        {isTv ? (
          <>
            <ActionButton isTv icon={RefreshIcon} busy={isReloading} {...reload} />
            <ActionButton isTv icon={SearchIcon} {...search} />
            <ActionButton isTv icon={TvIcon} label={pick("Modo TV", "TV mode")} onTap={() => void chooseUiMode()} />
          </>
        ) : (
          <>
            <ActionGroup>
              <PillButton look="plain" icon={RefreshIcon} busy={isReloading} name={reload.label} onTap={reload.onTap} />
              <span data-tour={tourKeyFor("search")}>
                <PillButton look="plain" icon={SearchIcon} name={search.label} onTap={search.onTap} />
              </span>
            </ActionGroup>
            <span data-tour={tourKeyFor("cast")}>
              <ActionGroup>
                <CastAction />
              </ActionGroup>
            </span>
          </>
        )}
      </div>
    </header>
  );
}
