/*
 * Takes a chosen torrent option from its link to the cast receiver. The link is resolved to the
 * torrent's metadata, one video file is settled on, and its index and name go to the cast
 * controller. The user may leave during either wait, so a check bound to the starting page is
 * asked again after each one, and the status set at the start is cleared on the paths that don't
 * cast.
 */
import type { CastSessionController } from "../../cast_flow/cast_session_controller.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { resolveTorrentMetadata, type TorrentFile } from "../../torrents/engine/resolve_torrent_metadata.ts";
import { torrentFaultText } from "../../torrents/engine/torrent_fault_text.ts";
import { pick } from "../../ui_kit/index.ts";
import { showActionMessage } from "./action_message.ts";
import { primaryLinkOf } from "./option_texts.ts";
import { showTorrentVideoChooser } from "./torrent_video_chooser.tsx";

export async function castTorrentOption(cast: CastSessionController, option: InfoMedia, item: ItemBox): Promise<void> {
  const link = primaryLinkOf(option);
  if (!link) {
    showActionMessage(pick("No se encontró el enlace del torrent.", "The torrent link was not found."));
    return;
  }
  // Must be taken before the first await, while the page that the user acted on is still in front.
  const isPageOpen = rememberPageInFront();
  const title = option.title.trim() || item.title;
  cast.showTorrentReadingMetadata(title);
  try {
    const file = await chooseVideo(cast, link, isPageOpen);
    // The page is asked about again because the chooser may have stayed open for a long time.
    if (file && isPageOpen()) {
      await cast.castTorrent({ link, fileIndex: file.index, fileName: file.name, item, title });
    } else {
      cast.clearPreparationStatus();
    }
  } catch (error) {
    cast.clearPreparationStatus();
    // The status is cleared either way, but an error is only told to a user who is still on the
    // page.
    if (!isPageOpen()) return;
    const text = pick(
      "No se pudo preparar el torrent para Chromecast: ",
      "Could not prepare the torrent for Chromecast: ",
    );
    showActionMessage(text + torrentFaultText(error));
  }
}

/** The largest video, unless the user wants to choose; null when there is none. */
async function chooseVideo(
  cast: CastSessionController,
  link: string,
  isPageOpen: () => boolean,
): Promise<TorrentFile | null> {
  const torrent = await resolveTorrentMetadata(link);
  if (!isPageOpen()) return null;
  // Sorted by size, largest first, in a copy; an empty list leaves this undefined.
  const [automatic] = torrent.videoFiles.toSorted((a, b) => b.length - a.length);
  if (!automatic) {
    showActionMessage(
      pick("Este torrent no contiene videos reproducibles.", "This torrent does not contain playable videos."),
    );
    return null;
  }
  // With a single video there is nothing to choose, whatever the setting says.
  if (!find("appStateController").choiceOpt.value || torrent.videoFiles.length < 2) return automatic;
  return showTorrentVideoChooser({ torrent, automatic, bottomInset: cast.castBarsBottomInset() });
}
