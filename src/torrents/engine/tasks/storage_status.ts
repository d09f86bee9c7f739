/*
 * Decides whether a download fits on the disk, and carries the figures in an error when it
 * doesn't. An unknown amount of free space counts as enough.
 */
import { formatByteSize } from "../../../shared/file_size_text.ts";
import type { TorrentStorageStatus } from "./torrent_downloads.ts";

/** What a new download may take. Null where the platform can't tell. */
export function availableBytes({ freeBytes, reservedBytes, minFreeSpaceBytes }: TorrentStorageStatus): number | null {
  // With 10 free, 4 reserved and 3 to be kept free, 3 remain; with 5 free the difference is -2 and
  // the answer 0.
  return freeBytes === null ? null : Math.max(0, freeBytes - reservedBytes - minFreeSpaceBytes);
}

export function canFit(status: TorrentStorageStatus, requiredBytes: number): boolean {
  const available = availableBytes(status);
  // Nothing required fits even on a full disk.
  return requiredBytes <= 0 || available === null || available >= requiredBytes;
}

export class TorrentInsufficientStorageException extends Error {
  readonly requiredBytes: number;
  readonly status: TorrentStorageStatus;

  constructor(requiredBytes: number, status: TorrentStorageStatus) {
    // The message needs a number, so unknown space is shown as 0; `status` still tells the two
    // apart.
    const available = formatByteSize(availableBytes(status) ?? 0);
    super(
      `Not enough storage for this torrent: ${formatByteSize(requiredBytes)} required, ${available} available after reservations.`,
    );
    this.name = "TorrentInsufficientStorageException";
    this.requiredBytes = requiredBytes;
    this.status = status;
  }
}
