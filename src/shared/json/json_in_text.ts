import {
  entriesOf,
  isJsonObject,
  type JsonObject,
  jsonText,
  objectFromEntries,
  parseJsonOrNull,
} from "./ordered_json.ts";

/** A text becomes the value it holds as JSON, null when it holds none; other values stay. */
export function decodeJsonIfText(value: unknown): unknown {
  return typeof value === "string" ? parseJsonOrNull(value) : value;
}

/** The object itself or the one that a text holds; an empty one for everything else. */
export function jsonMapOrEmpty(value: unknown): JsonObject {
  return jsonObjectOrNone(value) ?? {};
}

export function jsonObjectOrNone(value: unknown): JsonObject | null {
  const decoded = decodeJsonIfText(value);
  if (decoded instanceof Map) return objectFromEntries([...decoded].map(([key, item]) => [String(key), item]));
  return isJsonObject(decoded) ? decoded : null;
}

/** A text as it is, everything else as its JSON text. */
export function textOrJson(value: unknown): string {
  return typeof value === "string" ? value : jsonText(value);
}

export function textMap(object: JsonObject, toText: (value: unknown) => string): Map<string, string> {
  return new Map(entriesOf(object).map(([key, value]) => [key, toText(value)]));
}
