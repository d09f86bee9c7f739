/*
 * Shows a status card while the torrent engine prepares a film. The player state is reduced to a
 * preparation, from which both the card's text and its line about peers are made.
 */
import { useComputed } from "@preact/signals";
import type { Gradient } from "../../../ui_kit/index.ts";
import { StatusCard } from "../status_card.tsx";
import { type TorrentPlayerState, torrentPreparation } from "./torrent_preparation.ts";
import { preparationText, torrentPeersLine } from "./torrent_texts.ts";

interface BufferingOverlayProps {
  readonly state: TorrentPlayerState;
  readonly gradient: Gradient | null;
}

/** Tells what the torrent engine is doing until the film begins. */
export function BufferingOverlay({ state, gradient }: BufferingOverlayProps) {
  // Computed, so signal changes that leave the result the same cause no redrawing.
  const shown = useComputed(() => torrentPreparation(state)).value;
  // No preparation to report means no card.
  if (!shown) return null;
  return <StatusCard {...preparationText(shown)} note={torrentPeersLine(shown)} gradient={gradient} />;
}
