/*
 * Turns the state of a torrent into a status card with a text, a line about its peers and the
 * player's colours, or draws nothing when there is no preparation to tell of.
 */
import { useComputed } from "@preact/signals";
import { preparationText, torrentPeersLine } from "../../../player_kit/controls/torrent_texts.ts";
import type { Gradient } from "../../../ui_kit/index.ts";
import { type TorrentPlayerState, torrentPreparation } from "../../controller/opening/torrent_preparation.ts";
import { StatusCard } from "./status_card.tsx";

interface BufferingOverlayProps {
  readonly state: TorrentPlayerState;
  readonly gradient: Gradient | null;
}

/** Tells what the torrent engine is doing until the film begins. */
export function BufferingOverlay({ state, gradient }: BufferingOverlayProps) {
  // Signals read inside are followed, so a change in the torrent's state redraws the card by
  // itself.
  const shown = useComputed(() => torrentPreparation(state)).value;
  if (!shown) return null;
  return <StatusCard {...preparationText(shown)} note={torrentPeersLine(shown)} gradient={gradient} />;
}
