/*
 * Starts downloads for chosen options, with one path for plain media and one for torrents. Plain
 * media may first need its source resolved; the result is checked for a web address and handed to
 * the download engine, and once it is added the user is taken to the downloads tab. Meanwhile the
 * cast controller, where there is one, shows the stage of preparation. A torrent only needs its
 * link, which is opened in the downloads directly.
 */
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { downloadsTabIndex, downloadsTabs } from "../../downloads/engine/downloads_tab.ts";
import { openTorrentInDownloads } from "../../downloads/engine/open_torrent_in_downloads.ts";
import { type MediaDownloadPreparationStage, startMediaDownload } from "../../downloads/engine/start_download.ts";
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import { downloadSource } from "../../player_screen/choosing/open_player.ts";
import { find, findOrNull } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { webAddress } from "../../shared/web_address.ts";
import { pick, reasonText } from "../../ui_kit/index.ts";
import { showActionMessage } from "./action_message.ts";
import { downloadTitleFor, primaryLinkOf } from "./option_texts.ts";

const downloadsTab = 2;

export async function downloadOption(option: InfoMedia, item: ItemBox): Promise<void> {
  findOrNull("adsManager")?.showPlacement("downloadStart");
  if (option.webViewModelArgs) {
    showActionMessage(
      pick("Esta opción solo puede abrirse en el navegador.", "This option can only be opened in the browser."),
    );
    return;
  }
  const isPageOpen = rememberPageInFront();
  const cast = findOrNull("castSessionController");
  const title = downloadTitleFor(option, item);
  cast?.showPreparationStatus("resolvingDownloadSource", title, option.label.trim());
  try {
    // An option that already has a direct url is used as it is; one with a blank url is resolved
    // first, which may give nothing.
    const resolved = option.url?.trim() ? option : await downloadSource(option, item);
    // Leaving the page during the search drops the download without a word; the status is still
    // cleared below.
    if (!isPageOpen()) return;
    if (resolved) await startOptionDownload(resolved, title);
    else {
      const text = pick(
        "El extractor no encontró un enlace de video descargable.",
        "The extractor did not find a downloadable video link.",
      );
      showActionMessage(text);
    }
  } catch (error) {
    const text = pick("No se pudo preparar la descarga: ", "Could not prepare the download: ");
    if (isPageOpen()) showActionMessage(text + reasonText(error));
  } finally {
    // Runs on success, failure and the early return alike, so no preparation status is left
    // behind.
    cast?.clearDownloadPreparation();
  }
}

async function startOptionDownload(option: InfoMedia, title: string): Promise<void> {
  const url = primaryLinkOf(option);
  // The link may come from urlOpt when url is blank, so it can still be something other than a web
  // address.
  if (!webAddress(url)) {
    showActionMessage(
      pick(
        "La opción seleccionada no tiene un video descargable.",
        "The selected option does not contain a downloadable video.",
      ),
    );
    return;
  }
  const isAdded = await startMediaDownload({
    url,
    title,
    videoFormat: option.videoFormat,
    headers: option.headers ?? new Map(),
    subtitles: option.subtitles ?? [],
    // The engine reports its stages while it is awaited, and each replaces the status set before
    // the search.
    onStage: (stage) => showStage(stage, title, option.label),
  });
  // Without an added download the user stays where they are.
  if (!isAdded) return;
  // The inner tab is set before the switch, so the downloads open on the web list at once.
  downloadsTabIndex.value = downloadsTabs.web;
  find("appStateController").changeTab(downloadsTab);
  // Closes the pages above the main layout, which would otherwise cover the tab just chosen.
  find("navigator").closeUntil((page) => page.name === "/mainlayout");
}

function showStage(stage: MediaDownloadPreparationStage, title: string, label: string): void {
  const cast = findOrNull("castSessionController");
  // Here "hidden" takes the status away; any stage other than "analyzing" counts as preparing the
  // options.
  if (stage === "hidden") cast?.clearDownloadPreparation();
  else {
    const phase = stage === "analyzing" ? "analyzingDownloadSource" : "preparingDownloadOptions";
    cast?.showPreparationStatus(phase, title, label);
  }
}

export async function downloadTorrentOption(option: InfoMedia, item: ItemBox): Promise<void> {
  const link = primaryLinkOf(option);
  if (!link) {
    showActionMessage(pick("No se encontró el enlace del torrent.", "The torrent link was not found."));
    return;
  }
  findOrNull("adsManager")?.showPlacement("downloadStart");
  await openTorrentInDownloads(option.title.trim() || item.title, link);
}
