import type { TarvixQualityFirst } from "./data_source.ts";
import type { ManifestSubtitleSegment } from "./subtitle_source.ts";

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

export interface ManifestSubtitle {
  readonly name: string;
  readonly language: string | null;
  /** Only what has to be translated for everybody, such as signs. */
  readonly isForced: boolean;
  readonly addresses: readonly string[];
  /** In pieces, which are loaded as they are needed. */
  readonly isSegmented: boolean;
  /** 0: unknown. */
  readonly targetDurationMs: number;
  readonly segments: readonly ManifestSubtitleSegment[];
  readonly isDefault: boolean;
}

/** What an adaptive stream has to choose from. */
export interface ManifestData {
  readonly videoTracks: readonly ManifestVideoTrack[];
  readonly subtitles: readonly ManifestSubtitle[];
  readonly audioTracks: readonly ManifestAudioTrack[];
}

/** The engine chooses by the line. */
export const automaticTrack: ManifestVideoTrack = {
  id: "",
  width: 0,
  height: 0,
  bitrate: 0,
  frameRate: 0,
  codecs: "",
  mimeType: "",
};

export function isAutomaticTrack({ width, height, bitrate }: ManifestVideoTrack): boolean {
  return !width && !height && !bitrate;
}

/** The automatic track comes first, then the lowest quality. */
export function compareVideoTracks(a: ManifestVideoTrack, b: ManifestVideoTrack): number {
  const [aIsAutomatic, bIsAutomatic] = [isAutomaticTrack(a), isAutomaticTrack(b)];
  if (aIsAutomatic !== bIsAutomatic) return aIsAutomatic ? -1 : 1;
  const [areaOfA, areaOfB] = [a, b].map(({ width, height }) => (width ?? 0) * (height ?? 0)) as [number, number];
  if (areaOfA > 0 && areaOfB > 0 && areaOfA !== areaOfB) return areaOfA - areaOfB;
  return (a.bitrate ?? 0) - (b.bitrate ?? 0) || (a.height ?? 0) - (b.height ?? 0) || (a.width ?? 0) - (b.width ?? 0);
}

/** From tracks in their order. */
export function pickTrackForQuality(
  tracks: readonly ManifestVideoTrack[],
  quality: TarvixQualityFirst,
): ManifestVideoTrack {
  const automatic = tracks.find(isAutomaticTrack);
  const others = tracks.filter((track) => track !== automatic);
  const places = { auto: -1, low: 0, medium: Math.floor((others.length - 1) / 2), high: others.length - 1 };
  return others[places[quality]] ?? automatic ?? automaticTrack;
}

/** No menu is longer; more is an attack, not a film. */
export const mostTracks = 256;
