/** A rendition of an adaptive stream. Sizes in pixels, 0 or null when unknown. */
export interface ManifestVideoTrack {
  /** Empty but for DASH. */
  readonly id: string;
  readonly width: number | null;
  readonly height: number | null;
  /** Bits per second. */
  readonly bitrate: number | null;
  /** 0 when unknown. */
  readonly frameRate: number;
  readonly codecs: string | null;
  readonly mimeType: string | null;
}

/** One sound of a medium. */
export interface ManifestAudioTrack {
  readonly index: number;
  readonly label: string | null;
  readonly language: string | null;
}
