/*
 * Puts a side menu next to the page chosen in it. A single signal, the position in `destinations`,
 * ties together the menu, the page and what happens on leaving. The order of that list therefore
 * matters: position 0 has to remain the home page.
 */
import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { chooseUiMode, confirmExit, useExitGuard } from "../../app/main_layout/index.ts";
import { TvSettingsPage } from "../../app/settings/tv/tv_settings_page.tsx";
import type { PageView } from "../../navigation/index.ts";
import { find } from "../../services/registry.ts";
import { BookmarkIcon, HomeIcon, type Icon, pick, SearchIcon, SettingsIcon, useFocusNode } from "../../ui_kit/index.ts";
import { FavoritesPage } from "../favorites/favorites_page.tsx";
import { HomePage } from "../home/home_page.tsx";
import { SearchPage } from "../search/search_page.tsx";
import { TvSideMenu } from "./tv_side_menu.tsx";
import "./tv_main_layout.css";

export interface TvDestination {
  /**
   * A function, so that the language is looked at when the label is read and not once when the
   * module loads.
   */
  readonly text: () => string;
  readonly icon: Icon;
  readonly page: PageView;
}

const destinations: readonly TvDestination[] = [
  { text: () => pick("Inicio", "Home"), icon: HomeIcon, page: HomePage },
  { text: () => pick("Buscar", "Search"), icon: SearchIcon, page: SearchPage },
  { text: () => pick("Favoritos", "Favorites"), icon: BookmarkIcon, page: FavoritesPage },
  { text: () => pick("Configuración", "Settings"), icon: SettingsIcon, page: TvSettingsPage },
];

/** The main screen on a TV: a menu at the side, the chosen page beside it. */
export function TvMainLayout() {
  const position = useSignal(0);
  const homeFocus = useFocusNode();
  useExitGuard(() => {
    // Only the home page asks whether to leave. From position 2, say, the guard goes back to 0,
    // moves the focus to the home entry and answers false.
    if (position.value === 0) return confirmExit();
    position.value = 0;
    homeFocus.requestFocus();
    return false;
  });
  // The empty list makes this run once after the first drawing, not again with each change of
  // page.
  useEffect(chooseFirstSite, []);
  // Reading the position here redraws the layout when it changes. The page's wrapper has it as its
  // key, so the old page is taken down with its state and the new one starts afresh.
  const Page = destinations[position.value]!.page;
  return (
    <div class="tv-main-layout">
      <TvSideMenu
        destinations={destinations}
        position={position.value}
        homeFocus={homeFocus}
        onChoose={(index) => {
          position.value = index;
        }}
        onChooseMode={() => void chooseUiMode()}
      />
      <main class="tv-main-layout__content" data-focus-group="last">
        <div key={position.value} class="tv-main-layout__page">
          <Page />
        </div>
      </main>
    </div>
  );
}

/** On a first start nobody has chosen one. */
function chooseFirstSite(): void {
  const state = find("appStateController");
  // Undefined when there are no sites yet; in that case nothing is set.
  const [first] = state.sites.values();
  if (!state.currentSite.value && first) state.setCurrentSite(first);
}
