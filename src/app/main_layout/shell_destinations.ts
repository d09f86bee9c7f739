/*
 * Lists the top-level pages with their texts, icons and loaders. The navigation bar and rail draw
 * their buttons from it, and the page containers call load() when a tab first shows.
 */
import type { PageView } from "../../navigation/route_table.ts";
import { BookmarkIcon, HomeIcon, type Icon, pick, TuneIcon, VideoLibraryIcon } from "../../ui_kit/index.ts";
import { withLaterServices } from "../later_services/services_on_demand.ts";
import type { TourTarget } from "../tour/tour_targets.ts";

/** One of the top-level pages. Its place in the list is the tab's index. */
export interface ShellDestination {
  /**
   * A function, so that the language is chosen when the text is drawn and not when the module
   * loads.
   */
  readonly text: () => string;
  /** Names it in the code; the same in both languages. */
  readonly label: string;
  readonly icon: Icon;
  readonly tourTarget: TourTarget | null;
  /**
   * Gives the component itself, not the module.
   */
  readonly load: () => Promise<PageView>;
}

/**
 * The order is part of the contract: other code takes index 0 for home, and the page's kept
 * arguments hold an index into this list.
 */
export const shellDestinations: readonly ShellDestination[] = [
  {
    text: () => pick("Inicio", "Home"),
    label: "Home",
    icon: HomeIcon,
    tourTarget: null,
    load: async () => (await import("./home_destination.tsx")).HomeDestination,
  },
  {
    text: () => pick("Favoritos", "Favorites"),
    label: "Favorites",
    icon: BookmarkIcon,
    tourTarget: "favorites",
    load: async () => (await import("../../catalogue/favorites/favorites_page.tsx")).FavoritesPage,
  },
  {
    text: () => pick("Biblioteca", "Library"),
    label: "Media",
    icon: VideoLibraryIcon,
    tourTarget: "library",
    load: withLaterServices(async () => (await import("./media_destination.tsx")).MediaDestination),
  },
  {
    text: () => pick("Configuración", "Settings"),
    label: "Settings",
    icon: TuneIcon,
    tourTarget: "settings",
    load: withLaterServices(async () => (await import("../settings/settings_page.tsx")).SettingsPage),
  },
];
