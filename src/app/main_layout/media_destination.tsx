/*
 * Shows the downloads page and hands it the torrents tab.
 */
import { DownloadsPage } from "../../downloads/screens/downloads_page.tsx";
import { TorrentsTab } from "../../torrents/screens/torrents_tab.tsx";

export function MediaDestination() {
  return <DownloadsPage torrentsTab={TorrentsTab} />;
}
