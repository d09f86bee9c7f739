/*
 * Draws the page stack with the cast bar's host around it and the overlay host beside it, and
 * keeps the application-wide listeners running while it is mounted. The services must be
 * registered before the first render, because the effect looks them up at once.
 */
import { useEffect } from "preact/hooks";
import { CastBarHost } from "../../cast_flow/views/cast_bar_host.tsx";
import { PageStack } from "../../navigation/page_stack.tsx";
import { reportKeepClear } from "../../player_screen/mini/keep_clear_reporter.ts";
import { miniPlayerSession } from "../../player_screen/page/open_player_page.ts";
import { find } from "../../services/registry.ts";
import { followAppearance, OverlayHost, PageAppBar, PageScaffold, pick, startArrowKeys } from "../../ui_kit/index.ts";
import { listenToBackKeys } from "./back_keys.ts";
import { listenToLifecycle } from "./lifecycle_listener.ts";
import { rememberOpenedTitles } from "./opened_titles.ts";
import { routes } from "./routes.ts";
import { fetchStartPage } from "./start_route.ts";
import "./app_root.css";

/** The application once its services exist. */
export function AppRoot() {
  // The empty dependency list ties the listeners to mounting, so a new render doesn't register
  // them twice. Each call returns its own stop function, and unmounting runs them all.
  useEffect(() => {
    const stops = [
      followAppearance(find("themeService")),
      startArrowKeys(),
      listenToBackKeys(),
      listenToLifecycle(),
      rememberOpenedTitles(),
      reportKeepClear(miniPlayerSession().showing),
    ];
    // Loads the main page's code while the splash page is still showing.
    fetchStartPage();
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return (
    <>
      <CastBarHost>
        <PageStack routes={routes} unknownPage={UnknownPage} />
      </CastBarHost>
      <OverlayHost />
    </>
  );
}

function UnknownPage() {
  return (
    <PageScaffold appBar={<PageAppBar />}>
      <p class="unknown-page">{pick("Ningún título encontrado", "Not found")}</p>
    </PageScaffold>
  );
}
