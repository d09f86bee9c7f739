import { ClosableBrowserPage } from "../../content_engine/browser/closable_browser_page.tsx";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { find } from "../../services/registry.ts";

/** For a source that plays only on its own web page; ends when that is closed. */
export function showOptionOnItsPage(option: InfoMedia): Promise<unknown> {
  return find("navigator").push(() => <ClosableBrowserPage option={option} />);
}
