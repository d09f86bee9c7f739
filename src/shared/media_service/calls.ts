import type { MediaFaultCode } from "./media_fault_code.ts";
import type { MediaInfo, SubtitleCues } from "./media_info.ts";

export type SourceDescription = {
  /** An http or https address for `network`, a path, "content://" name or file address for `file`. */
  url: string;
  headers?: Record<string, string>;
  kind: "network" | "file";
  /** What the source is expected to be, such as a file extension. `licence` also lets POST requests through. */
  contentHint?: string;
};

/** `path` is to be asked for on the host's own port. */
export type Registration = { token: string; path: string };

export type PrepareOptions = {
  /** Codec strings that the browser says it decodes. */
  canPlay: readonly string[];
  /** The browser has tried the file itself, and it didn't do. */
  convert?: boolean;
};

export type PreparedMedia = {
  /**
   * `direct`: the file itself, or a playlist for the adaptive player. The others are made by the host, as one MP4 without
   * an end: ask for `path` with `from`, a place in milliseconds, and `audio`, the number of the track to hear.
   */
  mode: "direct" | "remux" | "transcode";
  path: string;
  mimeType: string;
  durationMs: number;
  media: MediaInfo;
};

/**
 * What a film has in hand. "resting": it is paused or has ended. "short": it plays, or is to, with less than its look-ahead.
 */
export type FilmSupply = "resting" | "full" | "short";

/** The text that the renewal of a running medium answers with; "incompatible" is followed by a reason. */
export type RenewalOutcome = "applied" | "unchanged" | "failed" | `incompatible: ${string}`;

/** What the page asks of the host's media service. A refusal is a `PlatformError` whose code is a `MediaFaultCode`. */
export type MediaCalls = {
  /** Something will soon be played: what takes long to start is started now. */
  expect: { args: Record<string, never>; result: null };
  /**
   * Sources of one owner are freed together. `isMedium`: what is played itself, not one of the parts that a playlist
   * names; only then are refusals of its origin told.
   */
  register: { args: { owner: string; source: SourceDescription; isMedium: boolean }; result: Registration };
  release: { args: { owner: string }; result: null };
  /** Told every few seconds while the owner's film at this address plays, and when it changes. */
  supply: { args: { owner: string; address: string; supply: FilmSupply }; result: null };
  renew: { args: { token: string; url: string; headers: Record<string, string> }; result: RenewalOutcome };
  prepare: { args: { token: string; options: PrepareOptions }; result: PreparedMedia };
  /** The last failure to read a source; null while all is well. */
  fault: { args: { token: string }; result: MediaFaultCode | null };
  cues: { args: { token: string; index: number; fromMs: number; toMs: number }; result: SubtitleCues };
  /** A small JPEG of the picture near a position. */
  thumbnail: { args: { token: string; positionMs: number; width: number }; result: Uint8Array };
  /** A JPEG from a film on this device, by its path or "content://" name; null for one that gives none. */
  still: { args: { uri: string }; result: Uint8Array | null };
};

/** Told whenever the origin of a source answers 401, 403 or 410, in mid-play too. */
export type OriginRefusal = { token: string; status: number };
