export interface TorrentToAdd {
  /** A magnet link, an address or the path of a .torrent file; empty when the user is to enter it. */
  readonly source: string;
  /** Empty: the torrent's own. */
  readonly displayName: string;
}

type AddTorrent = (torrent: TorrentToAdd) => Promise<void>;

/** The pages that show the queue, while they are there: other parts of the application add torrents through them. */
class TorrentDownloadsPageHandle {
  #pages: readonly AddTorrent[] = [];

  get isMounted(): boolean {
    return this.#pages.length > 0;
  }

  /** Until the answered function is called. */
  attach(addTorrent: AddTorrent): () => void {
    this.#pages = [...this.#pages, addTorrent];
    return () => {
      this.#pages = this.#pages.filter((page) => page !== addTorrent);
    };
  }

  /** Lets the user add it on the page that opened last; does nothing without one. */
  async addTorrentFromOutside(torrent: TorrentToAdd): Promise<void> {
    await this.#pages.at(-1)?.(torrent);
  }
}

export const torrentDownloadsPage = new TorrentDownloadsPageHandle();
