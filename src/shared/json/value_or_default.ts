import { isJsonObject, type JsonObject } from "./ordered_json.ts";

// Readers of stored values: a wrong one counts as missing.

export function textOr<T>(value: unknown, otherwise: T): string | T {
  return typeof value === "string" ? value : otherwise;
}

/** Without its fraction. */
export function integerOr<T>(value: unknown, otherwise: T): number | T {
  return typeof value === "number" && Number.isFinite(value) ? Math.trunc(value) : otherwise;
}

export function listOrEmpty(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

export function objectOrEmpty(value: unknown): JsonObject {
  return isJsonObject(value) ? value : {};
}

/** The entries whose value is a text. */
export function textsOf(value: unknown): Record<string, string> {
  const entries = Object.entries(objectOrEmpty(value));
  return Object.fromEntries(entries.filter((entry): entry is [string, string] => typeof entry[1] === "string"));
}
