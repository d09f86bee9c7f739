/*
 * Loads the trailers of one title and opens the one that is tapped. Loading starts in the
 * constructor and ends in a signal, filled from the item itself or from a request whose result
 * also goes into the catalogue's details. Opening looks for a playable video first and otherwise
 * falls back by device; a second signal holds the key meanwhile and doubles as the lock against
 * further taps.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { playSingleOption } from "../../player_screen/choosing/open_player.ts";
import { extractVideo } from "../../player_screen/choosing/video_on_page.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, Trailer } from "../../shared/messages/index.ts";
import { pick, showToast } from "../../ui_kit/index.ts";
import { trailerPictureUrl, trailerWatchUrl } from "./outside_addresses.ts";
import { fetchTrailer } from "./title_requests.ts";

export class TrailersController {
  readonly item: Item;
  readonly #trailer = signal<Trailer | null>(null);
  readonly #opening = signal<string | null>(null);

  readonly trailer: ReadonlySignal<Trailer | null> = this.#trailer;
  /** Key of the trailer that is being opened. */
  readonly opening: ReadonlySignal<string | null> = this.#opening;

  constructor(item: Item) {
    this.item = item;
    void this.loadTrailer();
  }

  async loadTrailer(): Promise<void> {
    const { item } = this;
    if (item.trailers) {
      this.#trailer.value = item.trailers;
      return;
    }
    // An id below 1, such as the -1 of a title that TMDB doesn't know, is not asked for; the
    // signal stays null.
    if (item.id < 1) return;
    try {
      const trailers = await fetchTrailer(item);
      this.#trailer.value = trailers;
      // The known details are spread first, so only `trailers` is replaced. The signal is set
      // before this, so an error here is logged but the trailers still show.
      find("catalogueSearchService").updateTmdbDetails(item, (known) => ({ ...known, trailers }));
    } catch (error) {
      log(`No trailers for TMDB item ${item.id}: ${errorText(error)}`);
    }
  }

  /** Plays the trailer, or opens the video site's own player when its video can't be found. */
  async openTrailer(key: string, name: string | null): Promise<void> {
    // One lock for all keys: while one trailer is opening, a tap on another does nothing.
    if (this.#opening.value !== null) return;
    this.#opening.value = key;
    try {
      // `||` rather than `??`, because a name of mere spaces trims to "" and must give way to the
      // item's title too.
      const title = name?.trim() || this.item.title;
      const option = await extractVideo(trailerWatchUrl(key), title, trailerPictureUrl(key));
      if (option) await playSingleOption(option);
      else if (find("appStateController").isTv) {
        showToast(pick("No se pudo cargar el tráiler.", "The trailer could not be loaded."));
      } else {
        await find("navigator").toNamed("/youtubeplayer", key);
      }
    } finally {
      this.#opening.value = null;
    }
  }
}
