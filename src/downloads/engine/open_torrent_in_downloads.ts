/*
 * Takes the user from another page to the list of torrents and hands it a link to add. If the main
 * layout is open, the pages above it are closed and its tabs are switched; otherwise the torrents
 * page is opened by its route.
 */
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import { find } from "../../services/registry.ts";
import { torrentDownloadsPage } from "../../torrents/engine/tasks/torrent_downloads_page.ts";
import { downloadsTabIndex, downloadsTabs } from "./downloads_tab.ts";
import { confirmDownloadNetworkUse } from "./network_notice.tsx";

/** Of the main layout. */
const libraryTab = 2;
const mainLayout = "/mainlayout";
const [lookEveryMs, mostLooks] = [50, 40];

/** Leads to the list of torrents, where the user decides what of this one to download. */
export async function openTorrentInDownloads(title: string, link: string): Promise<void> {
  const isPageOpen = rememberPageInFront();
  // The page in front is noted before the dialog, so that a user who has left it meanwhile isn't
  // pulled away.
  if (!(await confirmDownloadNetworkUse()) || !isPageOpen()) return;
  const navigator = find("navigator");
  if (navigator.pages.peek().some(({ name }) => name === mainLayout)) {
    navigator.closeUntil(({ name }) => name === mainLayout);
    find("appStateController").changeTab(libraryTab);
    downloadsTabIndex.value = downloadsTabs.torrents;
    await awaitList();
  }
  // Also reached when the list did not appear in the main layout in time.
  if (!torrentDownloadsPage.isMounted) {
    void navigator.toNamed("/torrents");
    await awaitList();
  }
  await torrentDownloadsPage.addTorrentFromOutside({ source: link, displayName: title });
}

/**
 * Gives up without an error after 40 looks 50 ms apart, about two seconds, so its return doesn't
 * prove that the list is mounted.
 */
async function awaitList(): Promise<void> {
  for (let looks = 0; looks < mostLooks && !torrentDownloadsPage.isMounted; looks++) {
    await new Promise((resolve) => setTimeout(resolve, lookEveryMs));
  }
}
