/*
 * Shows a side menu and the page chosen in it, with `position` as the state that ties them
 * together. Choosing a tile sets the position, and the content then renders the matching entry of
 * `destinations`. Home stays mounted behind the others, while another page is built again on each
 * visit. The exit guard leads back to home first and asks about leaving only from there.
 */
import { useSignal } from "@preact/signals";
import { FavoritesPage } from "../../catalogue/favorites/favorites_page.tsx";
import { SearchPage } from "../../catalogue/search/search_page.tsx";
import { TvHome } from "../../catalogue/tv/tv_home.tsx";
import { usePage } from "../../navigation/page_stack.tsx";
import {
  BookmarkIcon,
  HomeIcon,
  lazyView,
  moveFocus,
  PagePlace,
  pick,
  SearchIcon,
  SettingsIcon,
  VideoLibraryIcon,
} from "../../ui_kit/index.ts";
import { confirmExit } from "../confirm_exit.ts";
import { withLaterServices } from "../later_services/services_on_demand.ts";
import { useExitGuard } from "../main_layout/exit_guard.ts";
import { chooseUiMode } from "../settings/choose_ui_mode.tsx";
import { type TvDestination, TvSideMenu } from "./tv_side_menu.tsx";
import "./tv_main_layout.css";

const Media = lazyView(
  withLaterServices(async () => (await import("../main_layout/media_destination.tsx")).MediaDestination),
);
const Settings = lazyView(
  withLaterServices(async () => (await import("../settings/tv/tv_settings_page.tsx")).TvSettingsPage),
);

/**
 * The order matters: index 0 is the page that stays mounted and that the exit guard returns to.
 * The index also goes into each page's place id.
 */
const destinations: readonly TvDestination[] = [
  { text: () => pick("Inicio", "Home"), icon: HomeIcon, page: TvHome, takesFocus: true },
  { text: () => pick("Buscar", "Search"), icon: SearchIcon, page: SearchPage, takesFocus: true },
  { text: () => pick("Favoritos", "Favorites"), icon: BookmarkIcon, page: FavoritesPage, takesFocus: true },
  { text: () => pick("Configuración", "Settings"), icon: SettingsIcon, page: Settings, takesFocus: false },
  { text: () => pick("Biblioteca", "Library"), icon: VideoLibraryIcon, page: Media, takesFocus: true },
];

/** The main screen on a TV: a menu at the side, the chosen page beside it. */
export function TvMainLayout() {
  const { key } = usePage();
  const position = useSignal(0);
  // From position 3 the first call sets 0 and answers false; a second call finds 0 and hands over
  // to `confirmExit`.
  useExitGuard(() => {
    if (position.value === 0) return confirmExit();
    position.value = 0;
    return false;
  });
  return (
    <div class="tv-main-layout">
      <TvSideMenu
        destinations={destinations}
        position={position.value}
        onChoose={(index) => {
          // Setting the signal to the value it already has renders nothing, so choosing the
          // current page moves the focus instead.
          if (index === position.value) moveFocus("right");
          position.value = index;
        }}
        onChooseMode={() => void chooseUiMode()}
      />
      <main class="tv-main-layout__content" data-focus-group="last">
        {destinations.map(({ page: Page, takesFocus }, index) => {
          // At position 2, index 0 is rendered but inert and so can't take the focus, index 2 is
          // live, and 1, 3 and 4 give null.
          const isShown = index === position.value;
          // The home page keeps its place while another one shows.
          if (!isShown && index !== 0) return null;
          return (
            <div key={index} class="tv-main-layout__page" inert={!isShown}>
              <PagePlace id={`${key}/${index}`} isInFront={isShown && takesFocus}>
                <Page />
              </PagePlace>
            </div>
          );
        })}
      </main>
    </div>
  );
}
