export const deviceMediaKinds = ["video", "audio"] as const;
export type DeviceMediaKind = (typeof deviceMediaKinds)[number];
type DeviceMediaOrigin = "webDownload" | "torrent" | "device";

/** Something that plays without a network. */
export interface LibraryItem {
  /** A path, or the address of a document in a granted folder. */
  readonly path: string;
  readonly title: string;
  readonly kind: DeviceMediaKind;
  /** Milliseconds since the epoch. */
  readonly modifiedAt: number;
  /** Its group in the view by folders. */
  readonly section: string;
  /** The download's title, the torrent's name or the folder. */
  readonly collection: string;
  /** 0: unknown. */
  readonly sizeBytes: number;
  /** 0: unknown. */
  readonly durationMs: number;
  readonly origin: DeviceMediaOrigin;
  readonly webDownloadId: string | null;
  readonly torrentTaskId: string | null;
  readonly torrentFileIndex: number | null;
}
