/*
 * Turns the untyped answers of the native player into typed tracks and media info. Nothing here
 * throws over a wrong shape: small readers check each field and give null, which the callers keep
 * or replace by a default. A list keeps its usable entries even if others are broken.
 */
import { isJsonObject, type JsonObject } from "../../../shared/json/ordered_json.ts";

/** A sound or a subtitle. One that can't be chosen has an id below 0. */
export interface VlcTrack {
  readonly id: number;
  readonly name: string;
  readonly language: string | null;
}

/**
 * Null in a field means that the engine gave no usable value. A 0 is passed on as 0, so users of
 * the sizes and the bitrate have to expect both.
 */
export interface VlcTrackInfo {
  readonly id: number;
  readonly type: string;
  readonly codec: string | null;
  readonly language: string | null;
  readonly bitrate: number | null;
  readonly width: number | null;
  readonly height: number | null;
  readonly channels: number | null;
  readonly sampleRate: number | null;
}

export interface VlcMediaInfo {
  readonly title: string | null;
  readonly artist: string | null;
  readonly album: string | null;
  /** Milliseconds; 0: not known. */
  readonly duration: number;
  readonly videoTracks: readonly VlcTrackInfo[];
  readonly audioTracks: readonly VlcTrackInfo[];
  readonly subtitleTracks: readonly VlcTrackInfo[];
}

export function readVlcTracks(answer: unknown): VlcTrack[] {
  return objectsIn(answer).map(({ id, name, language }) => {
    // A track without a usable id gets -1 and thereby counts as one that can't be chosen, yet it
    // stays in the list.
    return { id: whole(id) ?? -1, name: text(name) ?? "", language: text(language) };
  });
}

export function readVlcMediaInfo(answer: unknown): VlcMediaInfo {
  // An answer that isn't an object is read like an empty one: null texts, duration 0 and empty
  // lists.
  const info = isJsonObject(answer) ? answer : {};
  return {
    title: text(info.title),
    artist: text(info.artist),
    album: text(info.album),
    duration: Math.max(0, whole(info.duration) ?? 0),
    videoTracks: objectsIn(info.videoTracks).map(readTrackInfo),
    audioTracks: objectsIn(info.audioTracks).map(readTrackInfo),
    subtitleTracks: objectsIn(info.subtitleTracks).map(readTrackInfo),
  };
}

function readTrackInfo(track: JsonObject): VlcTrackInfo {
  return {
    id: whole(track.id) ?? -1,
    type: text(track.type) ?? "unknown",
    codec: text(track.codec),
    language: text(track.language),
    bitrate: whole(track.bitrate),
    width: whole(track.width),
    height: whole(track.height),
    channels: whole(track.channels),
    sampleRate: whole(track.sampleRate),
  };
}

/**
 * Entries that aren't objects are left out, so a place in the result may differ from the place in
 * the answer.
 */
function objectsIn(list: unknown): JsonObject[] {
  return Array.isArray(list) ? list.filter(isJsonObject) : [];
}

function text(value: unknown): string | null {
  return typeof value === "string" ? value : null;
}

/**
 * Fractions are cut off, so 1999.9 becomes 1999. NaN, the infinities and numbers written as text
 * give null.
 */
function whole(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? Math.trunc(value) : null;
}
