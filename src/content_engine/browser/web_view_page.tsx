/*
 * Shows the web page given as the route's argument and tidies up when the route is left.
 */
import { useEffect } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { BrowserPage } from "./browser_page.tsx";

/** The web page that the route's argument describes. */
export function WebViewPage() {
  // The effect only returns a cleanup and has no dependencies, so both calls run once, at
  // unmounting.
  useEffect(
    () => () => {
      void find("engineActionService").restoreOrientation();
      find("adsManager").showPlacement("backPlayervideo");
    },
    [],
  );
  return <BrowserPage map={usePage().arguments} />;
}
