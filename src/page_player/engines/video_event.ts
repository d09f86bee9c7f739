/*
 * Turns an untyped event item into a VideoEvent, a union told apart by eventType. Required numbers
 * and lists pass through small checkers that throw a TypeError, whereas a missing key, an
 * unreadable size or an unfamiliar name gets a default and doesn't fail.
 */
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { log } from "../../shared/log.ts";

/** Milliseconds. */
export interface TimeRange {
  readonly start: number;
  readonly end: number;
}

type PlainEventType =
  | "completed"
  | "bufferingStart"
  | "bufferingEnd"
  | "play"
  | "pause"
  | "pipStart"
  | "pipStop"
  | "castSessionAvailable"
  | "castSessionUnavailable"
  | "sourceAuthFailure"
  | "unknown";

/** Times in milliseconds. `key` names the source that the event belongs to. */
export type VideoEvent = { readonly key: string | null } & (
  | { readonly eventType: PlainEventType }
  | {
      readonly eventType: "initialized";
      readonly duration: number;
      readonly size: { readonly width: number; readonly height: number };
    }
  | { readonly eventType: "bufferingUpdate"; readonly buffered: readonly TimeRange[] }
  | { readonly eventType: "seek"; readonly position: number }
  | {
      readonly eventType: "subtitle";
      readonly subtitleTexts: readonly string[];
      readonly subtitleImages: readonly Uint8Array[];
    }
  | { readonly eventType: "hardwareDecoderUnsupported"; readonly details: Readonly<JsonObject> }
);
export type VideoEventType = VideoEvent["eventType"];

/**
 * Types are gone at run time, so the names are repeated as values. The compiler rejects a wrong
 * name here but doesn't notice one left out, which would then decode as "unknown".
 */
const plainEvents: readonly string[] = [
  "completed",
  "bufferingStart",
  "bufferingEnd",
  "play",
  "pause",
  "pipStart",
  "pipStop",
  "castSessionAvailable",
  "castSessionUnavailable",
  "sourceAuthFailure",
] satisfies PlainEventType[];

/** Fails when what an event can't do without is missing or wrong. */
export function decodeVideoEvent(item: unknown): VideoEvent {
  if (!isJsonObject(item)) throw new TypeError("A video event is no map");
  const { event } = item;
  // The controller takes null as belonging to its present source.
  const key = typeof item.key === "string" ? item.key : null;
  switch (event) {
    case "initialized":
      return { eventType: event, key, duration: wholeNumber(item.duration, "duration"), size: sizeOf(item) };
    case "bufferingUpdate":
      return { eventType: event, key, buffered: listOf(item.values, "values").map(timeRange) };
    case "seek":
      return { eventType: event, key, position: wholeNumber(item.position, "position") };
    case "subtitle":
      // Absent or null lists become empty. Only the lists are checked, not their elements.
      return {
        eventType: event,
        key,
        subtitleTexts: listOf(item.texts ?? [], "texts") as string[],
        subtitleImages: listOf(item.images ?? [], "images") as Uint8Array[],
      };
    case "hardwareDecoderUnsupported":
      return { eventType: event, key, details: item };
    default:
      return { eventType: plainEvents.includes(event as string) ? (event as PlainEventType) : "unknown", key };
  }
}

/** A picture of unknown size still plays. */
function sizeOf({ width = 0, height = 0 }: JsonObject) {
  // The defaults cover absent fields only; null is logged and counts as unreadable. An unreadable
  // width gives up the height too, while an unreadable height keeps the width.
  if (typeof width !== "number") {
    log(`The width of a video can't be read: ${width}`);
    return { width: 0, height: 0 };
  }
  if (typeof height === "number") return { width, height };
  log(`The height of a video can't be read: ${height}`);
  return { width, height: 0 };
}

function timeRange(pair: unknown): TimeRange {
  // [1, 2] becomes start 1 and end 2; in [1] the end is undefined and fails the check.
  const [start, end] = listOf(pair, "buffered range");
  return { start: wholeNumber(start, "start"), end: wholeNumber(end, "end") };
}

function listOf(value: unknown, name: string): unknown[] {
  if (!Array.isArray(value)) throw new TypeError(`The ${name} of a video event are no list`);
  return value;
}

function wholeNumber(value: unknown, name: string): number {
  // False for anything but a number, and for NaN and infinities, so the cast below holds.
  if (!Number.isInteger(value)) throw new TypeError(`The ${name} of a video event is no whole number`);
  return value as number;
}
