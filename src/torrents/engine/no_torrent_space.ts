import type { TarvixTorrentDownloadStatus } from "../../shared/torrent_status.ts";

/** A stream that has nowhere to keep what arrives. */
export class NoTorrentSpace extends Error {
  /** Tells how much is there and how much is needed. */
  readonly status: TarvixTorrentDownloadStatus;

  constructor(message: string, status: TarvixTorrentDownloadStatus) {
    super(message);
    this.status = status;
  }
}
