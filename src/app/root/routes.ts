/*
 * Maps the path of each page to a function that loads its code on demand. The splash page is the
 * exception: it is imported directly. Pages that need a binding are wrapped in it here, so a
 * loader yields one finished component either way. The exported table is used by the page stack to
 * show pages, and by the start route to fetch some of them ahead and to check which kept pages can
 * be reopened.
 */
import type { Route } from "../../navigation/route_table.ts";
import { find } from "../../services/registry.ts";
import { withLaterServices } from "../later_services/services_on_demand.ts";
import { SplashPage } from "../splash/splash_page.tsx";

/**
 * Chooses between the TV and the touch view at load time, so only the code of the view in use is
 * fetched. Both share the same binding.
 */
async function titlePage() {
  const { TitleDetailsBinding } = await import("../../details/title/title_details_binding.ts");
  const view = find("appStateController").isTv
    ? (await import("../../details/tv/title_details_screen.tsx")).TitleDetailsScreen
    : (await import("../../details/title_page/title_details_page.tsx")).TitleDetailsPage;
  return TitleDetailsBinding.around(view);
}

/** With the home page, which it shows first. */
async function mainLayoutPage() {
  // The third import has no name in the result because only its loading matters here: the home
  // page's code is then present when the layout first draws.
  const [{ MainLayoutBinding }, { MainLayoutPage }] = await Promise.all([
    import("../main_layout/main_layout_binding.ts"),
    import("../main_layout/main_layout_page.tsx"),
    import("../main_layout/home_destination.tsx"),
  ]);
  return MainLayoutBinding.around(MainLayoutPage);
}

/** Only the splash page comes with the first load. */
const startRoutes: readonly Route[] = [
  { pattern: "/", transition: "fade", load: async () => SplashPage },
  {
    pattern: "/mainlayouttv",
    transition: "fade",
    // The TV counterpart of `/mainlayout`; `mainRoute` picks one of the two by `isTv`.
    load: async () => {
      const { TvHomeBindings } = await import("../tv_layout/tv_home_bindings.ts");
      return TvHomeBindings.around((await import("../tv_layout/tv_main_layout.tsx")).TvMainLayout);
    },
  },
  {
    pattern: "/mainlayout",
    transition: "fade",
    load: mainLayoutPage,
  },
];

/**
 * `standsAlone` matters when kept pages are reopened: such a page returns even without arguments,
 * while another one without them is skipped. A title page can still get its item from the
 * remembered titles.
 */
const otherRoutes: readonly Route[] = [
  {
    pattern: "/genre/:genre/:mediaType",
    transition: "slide",
    load: async () => (await import("../../catalogue/genres/genres_page.tsx")).GenresPage,
  },
  {
    pattern: "/genreSite",
    transition: "slide",
    load: async () => (await import("../../catalogue/genres/genre_picker_page.tsx")).GenrePickerPage,
  },
  {
    pattern: "/gallery",
    transition: "fade",
    load: async () => (await import("../../catalogue/gallery/gallery_page.tsx")).GalleryPage,
  },
  {
    pattern: "/search",
    transition: "slide",
    standsAlone: true,
    load: async () => (await import("../../catalogue/search/search_page.tsx")).SearchPage,
  },
  {
    pattern: "/searchEverywhere",
    transition: "slide",
    standsAlone: true,
    load: async () => (await import("../../catalogue/search/global_search_page.tsx")).GlobalSearchPage,
  },
  { pattern: "/details/:id", transition: "fade", load: titlePage },
  {
    pattern: "/persondetails/:id",
    transition: "fade",
    // The binding goes around the page here, as for titles and collections, so whoever calls the
    // loader needn't know which pages have one.
    load: async () => {
      const { PersonDetailsBinding } = await import("../../details/person/person_details_binding.ts");
      return PersonDetailsBinding.around(
        (await import("../../details/person/person_details_page.tsx")).PersonDetailsPage,
      );
    },
  },
  {
    pattern: "/collection",
    transition: "fade",
    load: async () => {
      const { CollectionBinding } = await import("../../details/collection/collection_binding.ts");
      return CollectionBinding.around((await import("../../details/collection/collection_page.tsx")).CollectionPage);
    },
  },
  {
    pattern: "/youtubeplayer",
    transition: "fade",
    load: async () => (await import("../../details/trailers/trailer_player_page.tsx")).TrailerPlayerPage,
  },
  {
    pattern: "/infoAlert",
    transition: "slide",
    standsAlone: true,
    load: async () => (await import("../splash/important_notice_page.tsx")).ImportantNoticePage,
  },
  {
    pattern: "/playervideo",
    transition: "fade",
    // Fetched ahead shortly after the start, together with the title page. A module is loaded
    // once, so opening the player later reuses it.
    load: async () => (await import("../../player_screen/views/player_page.tsx")).PlayerPage,
  },
  {
    pattern: "/torrents",
    transition: "slide",
    standsAlone: true,
    load: async () => (await import("../../torrents/screens/torrent_downloads_page.tsx")).TorrentDownloadsPage,
  },
  {
    pattern: "/torrents/:id",
    transition: "slide",
    standsAlone: true,
    // The id is part of the path, so a name such as `/torrents/7` is enough to reopen this page
    // without arguments.
    load: async () =>
      (await import("../../torrents/screens/details/torrent_task_details_page.tsx")).TorrentTaskDetailsPage,
  },
  {
    pattern: "/webViewPage",
    transition: "fade",
    load: async () => (await import("../../content_engine/browser/web_view_page.tsx")).WebViewPage,
  },
];

/** Every named page. */
export const routes: readonly Route[] = [
  ...startRoutes,
  ...otherRoutes.map((route) => ({ ...route, load: withLaterServices(route.load) })),
];
