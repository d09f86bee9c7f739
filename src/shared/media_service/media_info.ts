import type { TrackAudience } from "../track_audience.ts";

export type VideoTrack = {
  /** Position among the tracks of its kind. */
  index: number;
  /** As in a MIME type, such as "avc1.640028". */
  codec: string;
  width: number;
  height: number;
  /** 0 when unknown. */
  frameRate: number;
  /** Bits in a second; 0 when unknown. */
  bitrate: number;
  hdr: "pq" | "hlg" | null;
};

export type AudioTrack = {
  /** Position among the tracks of its kind. */
  index: number;
  codec: string;
  language: string | null;
  label: string | null;
  channels: number;
  sampleRate: number;
  default: boolean;
  /** Null: everybody, or the file doesn't tell. */
  audience: TrackAudience | null;
};

export type SubtitleTrack = {
  /** Position among the tracks of its kind. */
  index: number;
  /** Such as "subrip", "ass" or "hdmv_pgs_subtitle". */
  codec: string;
  language: string | null;
  label: string | null;
  mimeType: string;
  /** Pictures instead of text. */
  bitmap: boolean;
  forced: boolean;
  default: boolean;
  /** As of a sound. */
  audience: TrackAudience | null;
};

export type MediaInfo = {
  /** Such as "mp4", "matroska", "hls" or "dash". */
  container: string;
  /** 0 when unknown. */
  durationMs: number;
  live: boolean;
  /**
   * Of a medium without a length: what its first packet is known by. A film begins with the same one whenever it is opened,
   * a broadcast with another.
   */
  beginning?: string;
  video: VideoTrack[];
  audio: AudioTrack[];
  subtitles: SubtitleTrack[];
};

export type SubtitlePicture = {
  png: Uint8Array;
  /** Place and size in the picture that the track was made for. */
  left: number;
  top: number;
  width: number;
  height: number;
  canvasWidth: number;
  canvasHeight: number;
};

export type SubtitleCue = { startMs: number; endMs: number; text: string | null; pictures: SubtitlePicture[] };

export type SubtitleCues = {
  cues: SubtitleCue[];
  /**
   * The cues are complete up to here: ask again from this time on. A cue that still shows then comes again, and its
   * end may have moved.
   */
  untilMs: number;
};
