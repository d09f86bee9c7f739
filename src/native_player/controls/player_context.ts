/*
 * Hands the player to the views below its provider without passing it through props; outside a
 * provider the default null makes usePlayer throw at once.
 */
import { createContext } from "preact";
import { useContext } from "preact/hooks";
import type { NativePlayer } from "../native_player.ts";

export const PlayerContext = createContext<NativePlayer | null>(null);

export function usePlayer(): NativePlayer {
  const player = useContext(PlayerContext);
  if (!player) throw new Error("There is no player around this view");
  return player;
}
