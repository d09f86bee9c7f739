/*
 * Opens a torrent source in the video controller, from a finished file if there is one and
 * otherwise from the stream of the torrent engine. `loadTorrent` needs `state.start` to be set,
 * and answers false both when it failed and when another source has taken its place.
 * `loadCompletedFile` also serves the switch that happens when a download completes during the
 * film.
 */
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { type CompletedDownloadMatch, findReusableDownload } from "../../../player_kit/torrents/completed_download.ts";
import { magnetFailureText, torrentFailureText } from "../../../player_kit/torrents/torrent_failure.ts";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { find } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { VideoController } from "../../engines/video_controller.ts";
import { erroneousVideoValue } from "../../engines/video_value.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { addSubtitleSource } from "../tracks/subtitle_choice.ts";
import { loadOptions } from "./load_options.ts";
import { clearTorrentProgress, onTorrentMetadata, onTorrentProgress } from "./torrent_events.ts";

/** From a finished file, or else from the torrent engine. A failure is shown, and goes no further. */
export async function loadTorrent(
  state: ControllerState,
  source: TarvixDataSource,
  joinedStream: string | null,
): Promise<boolean> {
  // Taken before the first wait; each later comparison tells whether this is still the source that
  // the player wants.
  const generation = state.sourceGeneration;
  const { position, duration } = state.start!;
  const place = { position, duration };
  try {
    // A joined stream is already running, so no finished file is looked for.
    const finished = joinedStream === null ? await findReusableDownload(source, state.torrentMetadata.peek()) : null;
    if (!state.isCurrent(generation)) return false;
    if (finished) {
      log(`Opening completed torrent directly from local storage: ${describeMatch(finished)}`);
      state.torrentPeerStats.value = null;
      clearTorrentProgress(state);
      return await loadCompletedFile(state, source, finished);
    }
    const address =
      joinedStream ??
      (await find("torrentStreams").startTorrentStream(source.url, source.torrentConfiguration, {
        ...place,
        // The session can go on reporting after the player has moved to another source, whose
        // signals must stay untouched.
        onProgress: (progress) => state.isCurrent(generation) && onTorrentProgress(state, progress),
        onMetadata: (metadata) => state.isCurrent(generation) && onTorrentMetadata(state, metadata),
      }));
    // Nobody else would end it
    if (state.isDisposed) await torrentStreams()?.stopTorrentSessionIfOwned(source.url, place);
    if (!state.isCurrent(generation)) return false;
    const videoController = state.requireVideoController();
    const options = { ...loadOptions(source, position), skipSsl: source.skipSsl, localStream: true };
    const opening = videoController.setNetworkDataSource(address, options);
    return await withinOpeningTime(videoController, opening, source.torrentConfiguration.openingTimeout);
  } catch (error) {
    // A failure of a source that was left is neither shown nor logged.
    if (!state.isCurrent(generation)) return false;
    log(`Torrent playback initialization failed: ${errorText(error)}`);
    clearTorrentProgress(state);
    showFailure(state, source.type === "torrent" ? torrentFailureText(error) : magnetFailureText(error));
    await torrentStreams()?.stopTorrentSessionIfOwned(source.url, place);
    return false;
  }
}

/** Its subtitles become choices. */
export function loadCompletedFile(
  state: ControllerState,
  source: TarvixDataSource,
  { location, subtitles }: CompletedDownloadMatch,
): Promise<boolean> {
  // Set before opening, so that a "complete" report arriving meanwhile doesn't start a second
  // switch to the file.
  state.playingCompletedLocalFile = true;
  for (const subtitle of subtitles) addSubtitleSource(state, subtitle);
  return state.requireVideoController().setFileDataSource(location, loadOptions(source, state.start!.position));
}

/**
 * For the log. 1,610,612,736 bytes divided by 2 ** 20 reads as 1536 MiB.
 */
export function describeMatch({ fileName, sizeBytes, subtitles }: CompletedDownloadMatch): string {
  return `${fileName} (${Math.round(sizeBytes / 2 ** 20)} MiB), ${subtitles.length} local subtitles.`;
}

/** A limit of 0 waits for ever. */
async function withinOpeningTime(
  videoController: VideoController,
  opening: Promise<boolean>,
  limitMs: number,
): Promise<boolean> {
  // This is no race: the wait ends when `opening` settles, and the timer only makes the controller
  // forget its source. The flag then turns an ordinary answer into the timeout error, which
  // `loadTorrent` shows. If `opening` rejects, its own error goes on instead.
  let isLate = false;
  const stopWaiting = () => {
    isLate = true;
    videoController.forgetSource();
  };
  const timer = limitMs > 0 ? setTimeout(stopWaiting, limitMs) : undefined;
  // Cleared on success and on failure, or a late timer would forget a source that plays.
  const isOpen = await opening.finally(() => clearTimeout(timer));
  if (isLate) throw new Error("Timed out while the playback engine was opening the torrent stream.");
  return isOpen;
}

/** The reason that the engine gave is the better one. */
function showFailure(state: ControllerState, text: string): void {
  const videoController = state.requireVideoController();
  if (videoController.value.peek().errorDescription === null) videoController.report(erroneousVideoValue(text));
}
