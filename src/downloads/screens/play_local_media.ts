import { TarvixController } from "../../page_player/controller/tarvix_controller.ts";
import { showStandalonePlayer } from "../../page_player/frame/standalone_player_page.tsx";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { miniPlayerSession } from "../../player_screen/page/open_player_page.ts";
import { playLocalInNativePlayer } from "../../player_screen/page/play_local.ts";
import { localPlaybackConfiguration } from "../../player_screen/players/local_playback_configuration.ts";
import { find } from "../../services/registry.ts";
import type { MayShow } from "./opening_film.ts";

/**
 * In the full-screen player, or on a page of its own where that one can't play it. Ends when the player is closed, or
 * plays on in its small window.
 */
export function playLocalMedia(source: TarvixDataSource, title: string, mayShow: MayShow): Promise<void> {
  return untilMinimised(play(source, title, mayShow));
}

async function play(source: TarvixDataSource, title: string, mayShow: MayShow): Promise<void> {
  if (await playInFullScreenPlayer(source, title, mayShow)) return;
  if (!mayShow()) return;
  await showStandalonePlayer(new TarvixController(localPlaybackConfiguration({ title }), source), title);
}

async function untilMinimised(playing: Promise<void>): Promise<void> {
  const { promise: minimised, resolve } = Promise.withResolvers<void>();
  const { showing } = miniPlayerSession();
  // What played there before ends first
  let wasShowing = showing.peek();
  const stop = showing.subscribe((isShowing) => {
    if (isShowing && !wasShowing) resolve();
    wasShowing = isShowing;
  });
  await Promise.race([playing, minimised]).finally(stop);
}

/** False at once for what the full-screen player can't play. */
export function playInFullScreenPlayer(
  source: TarvixDataSource,
  title: string,
  mayShow: MayShow = () => true,
): Promise<boolean> {
  const { backgroundAudio, isTv } = find("appStateController");
  return playLocalInNativePlayer(source, { title, background: backgroundAudio.peek() && !isTv, mayShow });
}
