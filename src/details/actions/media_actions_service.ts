/*
 * Decides what follows when an option is picked for a title. The item is first made the one now
 * playing, then the chooser opens, and its callback gives an index into the shared options list.
 * From there a web view option opens its page, a lone possible action plays at once, and otherwise
 * a sheet asks whether to play, cast or download. Torrents and plain media part ways only at the
 * last step.
 */
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import { openPlayOptions } from "../../player_screen/choosing/open_play_options.tsx";
import { openItemRoute } from "../../player_screen/choosing/open_player.ts";
import { find, findOrNull } from "../../services/registry.ts";
import { seriesItemFromDetailsUrl } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { castTorrentOption } from "./cast_torrent_option.ts";
import { downloadOption, downloadTorrentOption } from "./download_option.ts";
import { isTorrentOption } from "./option_texts.ts";
import { showSourceActionSheet } from "./source_action_sheet.tsx";

/**
 * Adds the service to the registry's types, so that find("mediaActionsService") is typed.
 */
declare module "../../services/registry.ts" {
  interface Services {
    mediaActionsService: MediaActionsService;
  }
}

/** What happens once the user has chosen a way to play a title: play, cast or download it. */
export class MediaActionsService {
  /**
   * These are looked up once, when the service is made, so the first two must be registered before
   * it. The cast and ads services may be absent, and then stay null for this instance.
   */
  readonly #options = find("mediaOptionsController");
  readonly #appState = find("appStateController");
  readonly #cast = findOrNull("castSessionController");
  readonly #ads = findOrNull("adsManager");

  /** Ends when the user can choose, or the search is over. */
  async showPlayOptionsForItem(item: ItemBox): Promise<void> {
    // An episode chosen outside a details page brings its series along, which is passed on to the
    // player route. On a details page this is left out.
    const isOnDetails = find("navigator").currentRoute.value.startsWith("/details/");
    const seriesItem = item.type === "episode" && !isOnDetails ? seriesItemFromDetailsUrl(item) : null;
    this.#options.setNowPlaying(item);
    if (seriesItem) this.#options.seriesItem = seriesItem;
    await openPlayOptions((index) => {
      // The list is read when the user picks, not when the chooser opens, as options may have
      // arrived since. An index with no option is ignored.
      const option = this.#options.options.value[index];
      if (option) void this.handleChosenOption(index, item, option, seriesItem);
    }, this.#bottomInset);
  }

  /** Does nothing where downloads are off. */
  async showDownloadOptionsForItem(item: ItemBox): Promise<void> {
    if (!this.#canDownload) return;
    this.#options.setNowPlaying(item);
    await openPlayOptions((index) => {
      const option = this.#options.options.value[index];
      if (option) void this.#download(option, item);
    }, this.#bottomInset);
  }

  async handleChosenOption(
    index: number,
    item: ItemBox,
    option: InfoMedia,
    seriesItem: ItemBox | null = null,
  ): Promise<void> {
    if (option.webViewModelArgs) {
      void find("navigator").toNamed("/webViewPage", option.webViewModelArgs);
      return;
    }
    // Null unless a receiver is connected at this moment; a mere cast service is not enough to
    // offer casting.
    const cast = this.#cast?.session.value.connection === "connected" ? this.#cast : null;
    // Playing is then the only action, so no sheet is shown.
    if (!cast && !this.#canDownload) return openItemRoute(index, item, seriesItem);

    // Settled once, for both the wording of the sheet and the way to cast.
    const isTorrent = isTorrentOption(option);
    const isPageOpen = rememberPageInFront();
    const action = await showSourceActionSheet({
      title: option.title.trim() || item.title,
      isTorrent,
      receiverName: cast && (cast.session.value.device?.name ?? ""),
      canDownload: this.#canDownload,
      bottomInset: this.#bottomInset,
    });
    // The page may have been left while the sheet was open; the answer then no longer counts. A
    // closed sheet gives null, which matches no branch below.
    if (!isPageOpen()) return;
    if (action === "play") await openItemRoute(index, item, seriesItem);
    else if (action === "download") await this.#download(option, item);
    else if (action === "cast" && cast) {
      this.#ads?.showPlacement("castStart");
      if (isTorrent) await castTorrentOption(cast, option, item);
      else await cast.castItemOptions(index);
    }
  }

  /**
   * Read anew at each use, so a changed setting counts from the next choice on.
   */
  get #canDownload(): boolean {
    return this.#appState.mediaDownloadsEnabled.value && !this.#appState.isTv;
  }

  get #bottomInset(): number {
    return this.#cast?.castBarsBottomInset() ?? 0;
  }

  /**
   * Torrents go to the torrent downloads, all else through the media download with its source
   * search.
   */
  #download(option: InfoMedia, item: ItemBox): Promise<void> {
    return isTorrentOption(option) ? downloadTorrentOption(option, item) : downloadOption(option, item);
  }
}
