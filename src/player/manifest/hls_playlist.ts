/*
 * Reads HLS playlists from text that was already fetched: variants and renditions from a master
 * playlist, timed segments from a media playlist. An address follows the tag that describes it, so
 * both readers walk the lines once and hold on to what the last tag said until the address comes.
 * Numbers that are missing or malformed turn into null or 0 and don't stop the reading.
 */
import { parseHlsAttributes, playlistLines } from "../../shared/hls_lines.ts";
import { mostTracks } from "./tracks.ts";

export interface HlsVariant {
  readonly width: number | null;
  readonly height: number | null;
  readonly bitrate: number | null;
}

export interface HlsRendition {
  readonly type: string;
  readonly name: string | null;
  readonly language: string | null;
  readonly isDefault: boolean;
  /** Relative to the playlist; null: it comes with the picture. */
  readonly uri: string | null;
}

export interface HlsSegment {
  readonly uri: string;
  readonly durationMs: number;
}

export interface HlsMediaPlaylist {
  /** 0: it doesn't say. */
  readonly targetDurationMs: number;
  readonly segments: readonly HlsSegment[];
}

const variantTag = "#EXT-X-STREAM-INF:";
const renditionTag = "#EXT-X-MEDIA:";
const durationTag = "#EXTINF:";
const targetTag = "#EXT-X-TARGETDURATION:";

export function isHlsMaster(text: string): boolean {
  return text.includes(variantTag);
}

/**
 * Both kinds begin with the same header, so a variant tag is what tells a master playlist apart.
 * Blank space or a byte order mark before the header does no harm.
 */
export function isHlsMedia(text: string): boolean {
  return text.trimStart().startsWith("#EXTM3U") && !isHlsMaster(text);
}

/** The first 256 of each: no menu is longer. */
export function readMasterPlaylist(text: string): {
  readonly variants: readonly HlsVariant[];
  readonly renditions: readonly HlsRendition[];
} {
  const variants: HlsVariant[] = [];
  const renditions: HlsRendition[] = [];
  let pending: HlsVariant | null = null;
  for (const line of playlistLines(text)) {
    // A variant counts once its address line comes; a second variant tag before that replaces the
    // first.
    if (line.startsWith(variantTag)) pending = variantOf(line.slice(variantTag.length));
    else if (line.startsWith(renditionTag) && renditions.length < mostTracks) {
      renditions.push(renditionOf(line.slice(renditionTag.length)));
    } else if (!line.startsWith("#") && pending) {
      if (variants.length < mostTracks) variants.push(pending);
      // Cleared even when the list is full, so that one tag never serves two addresses.
      pending = null;
    }
  }
  return { variants, renditions };
}

/** Null when it has more than `mostSegments`. */
export function readMediaPlaylist(text: string, mostSegments: number): HlsMediaPlaylist | null {
  const segments: HlsSegment[] = [];
  let targetDurationMs = 0;
  let durationMs = 0;
  for (const line of playlistLines(text)) {
    if (line.startsWith(targetTag)) targetDurationMs = milliseconds(line.slice(targetTag.length));
    else if (line.startsWith(durationTag)) durationMs = milliseconds(line.slice(durationTag.length));
    else if (!line.startsWith("#")) {
      // `push` returns the new length, so with a limit of 2 the third segment ends the reading
      // with null.
      if (segments.push({ uri: line, durationMs }) > mostSegments) return null;
      // Without this, an address that has no duration tag would take over the length of the
      // segment before it.
      durationMs = 0;
    }
  }
  return { targetDurationMs, segments };
}

function variantOf(text: string): HlsVariant {
  const attributes = parseHlsAttributes(text);
  // "1920x1080" gives 1920 and 1080. Without a resolution the split gives one empty text, which
  // becomes null, and the missing height falls back to null.
  const [width = null, height = null] = (attributes.get("RESOLUTION") ?? "").split("x").map(integer);
  return { width, height, bitrate: integer(attributes.get("BANDWIDTH")) };
}

function renditionOf(text: string): HlsRendition {
  const attributes = parseHlsAttributes(text);
  return {
    type: attributes.get("TYPE") ?? "",
    name: attributes.get("NAME") ?? null,
    language: attributes.get("LANGUAGE") ?? null,
    isDefault: attributes.get("DEFAULT") === "YES",
    uri: attributes.get("URI") || null,
  };
}

function integer(text: string | undefined): number | null {
  // Digits alone are accepted: "-5", "1.5" and an empty text give null, as do numbers too large to
  // be held exactly.
  const value = /^\d+$/.test(text?.trim() ?? "") ? Number(text) : Number.NaN;
  return Number.isSafeInteger(value) ? value : null;
}

function milliseconds(seconds: string): number {
  // `parseFloat` stops at the comma before a title, so "6.5,intro" gives 6500. Text without a
  // number gives NaN, which fails both comparisons and ends as 0.
  const value = Number.parseFloat(seconds);
  return value > 0 && value < 1e9 ? value * 1000 : 0;
}
