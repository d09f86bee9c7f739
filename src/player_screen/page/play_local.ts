/*
 * Plays a single source in the full-screen player and waits until the viewer closes it or another
 * film takes its place. The launch and the watched medium are prepared first, then the mini player
 * session gives up what it holds and takes this player as an unmanaged one. Both ways of ending
 * settle the same promise, and the cleanup runs after either, or when showing the player fails.
 */
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { commonLaunchValues } from "../native/launch_of_option.ts";
import { buildLaunchRequest, canPlayNatively } from "../native/launch_request.ts";
import { NativeSubtitleTranslation } from "../native/translate_for_native.ts";
import { resumePlaceIn } from "../playback/resume_place.ts";
import { showBackAd } from "../players/back_ad.ts";
import { FullScreenPlayer } from "../players/full_screen_player.ts";
import { watchedSource } from "../title/watched_medium.ts";
import { keepOpenedAddress } from "./keep_opened_address.ts";
import { miniPlayerSession } from "./open_player_page.ts";

interface LocalFilm {
  readonly title: string;
  readonly background: boolean;
  /** Asked once, right before the player shows. */
  mayShow?(): boolean;
}

/**
 * Plays a file of the device, or a single address, in the full-screen player, without a page of its own. Ends when the
 * player is closed; false at once for what it can't play.
 */
export async function playLocalInNativePlayer(
  source: TarvixDataSource,
  { title, background, mayShow = () => true }: LocalFilm,
): Promise<boolean> {
  if (!canPlayNatively(source)) return false;
  const startPositionMs = await resumePlaceIn(source);
  const launch = buildLaunchRequest(source, { ...(await commonLaunchValues()), title, background, startPositionMs });
  const medium = watchedSource(source, startPositionMs);

  // Asked after the preparations, which may take a while. The answer is still true, since false is
  // kept for sources that can't be played here.
  if (!mayShow()) return true;
  const session = miniPlayerSession();
  await session.closeMiniPlayer();
  const translation = new NativeSubtitleTranslation();
  // Aborted in the cleanup, so a translation that is still running is cancelled with the player.
  const over = new AbortController();
  const closed = Promise.withResolvers<"by the viewer" | "for another film">();
  const nothing = () => {};
  // There is no page and no list of sources behind this player, so only translating and closing
  // have an effect here.
  const player = new FullScreenPlayer(null, {
    ...{ started: nothing, playing: nothing, waiting: nothing, fetching: nothing, failed: nothing, refused: nothing },
    command(command) {
      if (command.name === "translate") void translation.translateFromNative(command, () => false, over.signal);
    },
    closed: () => closed.resolve("by the viewer"),
  });
  const detach = session.attachUnmanaged({
    player,
    async close() {
      // Settled before the player is closed. A promise keeps its first result, so a `closed` event
      // that follows can't turn this into an end by the viewer, which would bring up the ad.
      closed.resolve("for another film");
      await player.close();
    },
  });
  const forget = keepOpenedAddress(source, title, () => medium.positionMs);
  try {
    await player.show(launch, medium);
    if ((await closed.promise) === "by the viewer") void showBackAd(medium.playedMs);
    return true;
  } finally {
    // Also reached when `show` throws. The address and the session are released before the last
    // close, which covers the ends where the player may still be open.
    over.abort();
    forget();
    detach();
    await player.close();
  }
}
