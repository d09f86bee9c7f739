import type { InfoMedia } from "../options/info_media.ts";
import { BrowserPage } from "./browser_page.tsx";

/** For a source that only plays on its own web page. */
export function ClosableBrowserPage({ option }: { readonly option: InfoMedia }) {
  return <BrowserPage map={option.webViewModelArgs} />;
}
