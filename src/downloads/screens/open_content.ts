/*
 * Opens media that the user chooses from the downloads page and routes it to a player, the cast
 * receiver or a download. The dialog flow gets a callback for each way out, and the page's signal
 * is checked before playback starts. Downloads are split by source type, torrents to their own
 * flow and network sources to the media download. A link to a web page is first turned into a
 * playable source by the extractor.
 */
import { openContentOption } from "../../content_engine/options/opened_content.ts";
import { showStandalonePlayer } from "../../page_player/frame/standalone_player_page.tsx";
import { promptAndOpenMedia } from "../../page_player/menus/open_media/open_media.ts";
import { showOpenMediaDialog } from "../../page_player/menus/open_media/open_media_dialog.tsx";
import { loadEnginePreference } from "../../player_kit/settings/engine_preference.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { playSingleOption } from "../../player_screen/choosing/open_player.ts";
import { resolveWithExtractor } from "../../player_screen/choosing/video_on_page.ts";
import { isWebPageLink } from "../../player_screen/choosing/web_page_link.ts";
import { dataSourceForOption, writeOptionFile } from "../../player_screen/native/data_source_for_option.ts";
import { keepOpenedAddress } from "../../player_screen/page/keep_opened_address.ts";
import { localPlaybackConfiguration } from "../../player_screen/players/local_playback_configuration.ts";
import { find, findOrNull } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { hideSnackBar, pick, showSnackBar } from "../../ui_kit/index.ts";
import { downloadsTabIndex, downloadsTabs } from "../engine/downloads_tab.ts";
import { openTorrentInDownloads } from "../engine/open_torrent_in_downloads.ts";
import { type MediaDownloadPreparationStage, startMediaDownload } from "../engine/start_download.ts";
import { playInFullScreenPlayer } from "./play_local_media.ts";
import { showDownloadsMessage } from "./show_downloads_message.ts";

/** Lets the user play, cast or download anything that has an address or lies on the device. `signal`: of the page. */
export async function openContentFromDownloads(signal: AbortSignal): Promise<void> {
  const cast = findOrNull("castSessionController");
  // Read once for the whole flow; when it is null, no cast callback is passed on.
  const receiver = cast?.connectedReceiverName() ?? null;
  await promptAndOpenMedia({
    screens: {
      showOpenMediaDialog,
      showPlayerPage(controller, title) {
        const source = controller.state.dataSource.peek();
        // The position is passed as a function, so that it can be read as the film goes on; what
        // keepOpenedAddress returns runs once the player's promise settles, even after a failure.
        const forget = source && keepOpenedAddress(source, title, () => controller.displayValue.peek().position);
        void showStandalonePlayer(controller, title).finally(() => forget?.());
      },
    },
    signal,
    configuration: localPlaybackConfiguration({ autoPlay: false }),
    castReceiverName: receiver,
    onCast: receiver === null ? undefined : (source, title) => cast?.castOpenContent(source, title),
    onDownload: openIncomingContent,
    // False when the page is gone, without even reading the engine preference.
    onPlay: async (source, title) => !signal.aborted && (await playOpenedContent(source, title)),
    resolveSource: sourceOnWebPage,
  });
}

/** Content that is to be kept goes where its kind is downloaded. */
export async function openIncomingContent(source: TarvixDataSource, title: string): Promise<void> {
  // Without a title of its own it gets the name that the torrent brings
  if (source.type === "torrent") return openTorrentInDownloads(title === source.url ? "" : title, source.url);
  // What is neither torrent nor network is taken to lie on the device already.
  if (source.type !== "network") {
    showDownloadsMessage(
      pick("El archivo ya está guardado en el dispositivo.", "The file is already saved on the device."),
    );
    return;
  }
  // Subtitles go along only if they are network ones with an address; of several addresses the
  // first is taken, and one with an empty list is dropped.
  const isAdded = await startMediaDownload({
    url: source.url,
    title,
    videoFormat: source.videoFormat,
    headers: source.headers ?? new Map(),
    skipSsl: source.skipSsl ?? false,
    subtitles: (source.subtitles ?? []).flatMap(({ type, name, urls, selectedByDefault }) =>
      type === "network" && urls?.[0] ? { label: name ?? "", file: urls[0], isDefault: selectedByDefault } : [],
    ),
    onStage: showStage,
  });
  // The page follows this index and moves to the web tab; a download that wasn't added leaves the
  // viewer where they are.
  if (isAdded) downloadsTabIndex.value = downloadsTabs.web;
}

function showStage(stage: MediaDownloadPreparationStage): void {
  // Any stage other than the analysis takes the snack bar away, so the spinner doesn't outlast it.
  if (stage === "analyzing") {
    showSnackBar({ text: pick("Analizando el video…", "Analyzing the video…"), spinner: true, keep: true });
  } else hideSnackBar();
}

/** False: a viewer who chose another engine gets the player on a page. */
async function playOpenedContent(source: TarvixDataSource, title: string): Promise<boolean> {
  const engine = await loadEnginePreference();
  // A missing preference counts like "auto"; for any other engine the caller gets false before
  // anything has been opened.
  if (engine !== null && engine !== "auto") return false;
  if (source.type !== "torrent") return playInFullScreenPlayer(source, title);
  await playSingleOption(openContentOption(source, title));
  return true;
}

/** The film on a page of the web; null for every other text. */
async function sourceOnWebPage(link: string): Promise<TarvixDataSource | null> {
  if (!isWebPageLink(link)) return null;
  showDownloadsMessage(pick("Buscando el enlace…", "Looking up the link…"));
  // The extractor may find nothing, and then its empty option is returned as it is; an error
  // thrown on the way is logged and gives null, so the caller need not tell the two apart.
  try {
    const option = await resolveWithExtractor(link);
    const { isTv } = find("appStateController");
    return (
      option && (await dataSourceForOption(option, { isTv, qualityFirst: "auto", writeTempFile: writeOptionFile }))
    );
  } catch (error) {
    // The query is cut from the link, so that its parameters aren't logged with it.
    log(`extractorDataSourceFor(${link.split("?")[0]}): ${errorText(error)}`);
    return null;
  }
}
