import type { LocalPlayback } from "../../cast_flow/session/local_playback.ts";
import { progressItemId } from "../../shared/items/index.ts";
import type { TitlePlayer } from "../players/title_player.ts";
import { miniPlayerSession } from "./open_player_page.ts";

/** A film that was played on since then has moved by more. */
const stillMs = 2000;

const pages = new Set<{ readonly current: TitlePlayer | null }>();
/** What was paused when it went to a receiver. */
let held: { readonly player: TitlePlayer; readonly positionMs: number } | null = null;

/** What these players play can go on at a receiver, until the answered function is called. */
export function offerToCast(players: { readonly current: TitlePlayer | null }): () => void {
  pages.add(players);
  return () => void pages.delete(players);
}

/** The film on this device, on its page or in the mini window. */
export const localPlayback: LocalPlayback = {
  async handOver() {
    const player = currentPlayer();
    if (!player?.medium || !player.address) return null;
    await player.hold();
    const { item, positionMs, durationMs, hasEnded } = player.medium;
    held = { player, positionMs };
    return {
      progressId: item && progressItemId(item),
      address: player.address,
      position: hasEnded ? 0 : positionMs,
      duration: durationMs || null,
    };
  },

  canContinue(progressId) {
    const { item = null, positionMs = 0, isOtherVideo = false } = currentPlayer()?.medium ?? {};
    const isStill = held?.player === currentPlayer() && Math.abs(held!.positionMs - positionMs) < stillMs;
    return isStill && !isOtherVideo && item !== null && progressItemId(item) === progressId;
  },

  async continueAt(positionMs) {
    await currentPlayer()?.playFrom(positionMs);
  },
};

function currentPlayer(): TitlePlayer | null {
  return [...pages].at(-1)?.current ?? miniPlayerSession().player;
}
