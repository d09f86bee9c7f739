import type { VlcVideoFit } from "../shared/channels/vlc_player.ts";

/** Players that live in the view that shows them, and are driven over the channel "vlc_player". */
export interface PlayerViews {
  /** Puts a player into this element, which it fills, and answers its id. It ends when the channel disposes of it. */
  create(place: Element, options: { readonly options: readonly string[]; readonly fit: VlcVideoFit }): number;
}
