/*
 * Starts the application in the page: connects to the platform, then hands a guarded startup the
 * steps that lay out, draw and show a failure. When the connection ends, its screen takes the
 * place of whatever was drawn in the same element. The first import has to stay first, as modules
 * run in the order of their imports and the others may need what it adds.
 */
import "./browser_platform/older_browsers/missing_functions.ts";
import { type ComponentChild, render } from "preact";
import { StartupFailureScreen } from "./app/diagnostics/startup_failure_screen.tsx";
import { AppRoot } from "./app/root/app_root.tsx";
import { ConnectionEndScreen } from "./app/root/connection_end_screen.tsx";
import { tellOfSilence } from "./app/root/silent_host_dialog.tsx";
import { runGuardedStartup } from "./app/startup/bootstrap.ts";
import { browserLocale } from "./browser_platform/connection.ts";
import { openPagePlatform } from "./browser_platform/page_platform.ts";
import { keepPagesInside } from "./browser_platform/sharing.ts";
import { addNativePlayerChannel } from "./native_player/native_player_channel.ts";
import { Navigator } from "./navigation/navigator.ts";
import { setPlatform } from "./platform/index.ts";
import { find, put } from "./services/registry.ts";
import { ConnectionLostError } from "./shared/host_protocol/index.ts";
import { setLogSink } from "./shared/log.ts";
import { resolveAppLocale, setDisplayLayout, setInputMode } from "./ui_kit/index.ts";

/** Gone when the browser is too old, which the page then says. */
const root = document.getElementById("app");

// Until the settings can be read.
document.documentElement.lang = resolveAppLocale(browserLocale());

if (import.meta.env.PROD) setLogSink(null);

async function start(root: HTMLElement): Promise<void> {
  const { platform, connection } = await openPagePlatform((error) => reportError(error));
  setPlatform(platform);
  const endPlayer = addNativePlayerChannel(platform);
  // Renders directly, because show draws nothing once the connection is closed.
  void connection.ended.then((end) => {
    endPlayer();
    render(<ConnectionEndScreen end={end} />, root);
  });
  // A start goes on for a while after its connection, whose end has a screen of its own
  const show = (view: ComponentChild) => {
    if (!connection.peer.closed) render(view, root);
  };
  tellOfSilence(connection.isSilent);
  await runGuardedStartup({
    layOut(isTv) {
      setDisplayLayout(isTv);
      if (!isTv) return;
      setInputMode("keys");
      // Looks the navigator up on each call, as it is registered only in showRoot.
      const showPage = (url: string) => void find("navigator").toNamed("/webViewPage", { url });
      setPlatform({ ...platform, sharing: keepPagesInside(platform.sharing, showPage) });
    },
    async showRoot() {
      // Registered and given its first page before the root is drawn, so that the root finds both.
      const navigator = put("navigator", new Navigator(platform.history));
      void navigator.toNamed("/");
      show(<AppRoot />);
      // The frame callback runs before the browser paints and the timeout inside it after that, so
      // the step ends once the root had its chance to appear.
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
    },
    showFailure: (error) => show(<StartupFailureScreen error={error} />),
  });
}

if (root) {
  start(root).catch((error) => {
    // A lost connection is an expected end with its own screen. Only other errors are reported.
    const isLost = error instanceof ConnectionLostError;
    if (!isLost) reportError(error);
    render(<ConnectionEndScreen end={isLost ? "lost" : "failed"} />, root);
  });
}
