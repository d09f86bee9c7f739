/*
 * Turns a loose map from the native player into one of a fixed set of typed events, told apart by
 * `type`. A few small readers settle what an absent value, a fraction or a wrong kind means, and
 * the branches of the switch choose among them and drop the unit from names such as `positionMs`.
 */
import type { JsonObject } from "../../shared/json/ordered_json.ts";
import { readText } from "../../shared/json/read_json.ts";

/** What the native player told. Times are whole milliseconds. */
export type NativePlayerEvent =
  | { readonly type: "initialized"; readonly duration: number }
  | { readonly type: "buffering"; readonly on: boolean }
  | { readonly type: "progress"; readonly position: number; readonly duration: number; readonly buffered: number }
  | {
      readonly type: "error";
      readonly code: number;
      readonly name: string;
      readonly message: string;
      /**
       * Null when the error carries no status, whereas an absent `code` becomes 0.
       */
      readonly httpStatus: number | null;
    }
  | { readonly type: "authFailure"; readonly code: number }
  | { readonly type: "ended" }
  | {
      readonly type: "command";
      readonly name: string;
      readonly index: number | null;
      readonly language: string | null;
      readonly label: string | null;
      readonly content: string | null;
    }
  /** Null: not told, and the saved value stays. */
  | { readonly type: "subtitleStyle"; readonly size: number; readonly color: number | null }
  | { readonly type: "mini"; readonly showing: boolean }
  | { readonly type: "closed"; readonly position: number; readonly duration: number };

/** Null for what is no event known here. Fails when a value has the wrong kind. */
export function decodeNativePlayerEvent(map: JsonObject): NativePlayerEvent | null {
  const number = (key: string) => {
    // An absent key and an explicit null are treated alike. A number written as text is not
    // converted: "1" throws, and the message names the key.
    const value = map[key] ?? null;
    if (value !== null && typeof value !== "number") throw new TypeError(`"${key}" is no number`);
    return value;
  };
  // Cuts towards zero, so 1500.7 gives 1500. An absent value also gives 0, so use `wholeOrNull`
  // where the two must be told apart.
  const whole = (key: string) => Math.trunc(number(key) ?? 0);
  const wholeOrNull = (key: string) => {
    const value = number(key);
    return value === null ? null : Math.trunc(value);
  };
  const text = (key: string) => readText(map, key);
  switch (map.type) {
    case "initialized":
      return { type: "initialized", duration: whole("durationMs") };
    case "buffering":
      // Flags are more lenient than numbers: the text "true" or the number 1 reads as false and
      // doesn't throw.
      return { type: "buffering", on: map.on === true };
    case "progress":
      return {
        type: "progress",
        position: whole("positionMs"),
        duration: whole("durationMs"),
        buffered: whole("bufferedMs"),
      };
    case "error":
      return {
        type: "error",
        code: whole("code"),
        name: text("name") ?? "",
        message: text("message") ?? "",
        httpStatus: wholeOrNull("httpStatus"),
      };
    case "authFailure":
      return { type: "authFailure", code: whole("code") };
    case "ended":
      return { type: "ended" };
    case "command": {
      const name = text("name");
      // The name is the one part a command can't do without. The others stay null when they
      // weren't sent.
      if (name === null) return null;
      return {
        type: "command",
        name,
        index: wholeOrNull("index"),
        language: text("language"),
        label: text("label"),
        content: text("content"),
      };
    }
    case "subtitleStyle":
      // The size isn't cut to a whole number: 24.5 stays 24.5. An absent size becomes 0, an absent
      // colour null.
      return { type: "subtitleStyle", size: number("size") ?? 0, color: wholeOrNull("color") };
    case "mini":
      return { type: "mini", showing: map.showing === true };
    case "closed":
      return { type: "closed", position: whole("positionMs"), duration: whole("durationMs") };
    // Also taken when `type` is absent or isn't text. Answering null instead of throwing lets a
    // player send events that aren't handled here without its call failing.
    default:
      return null;
  }
}
