import { isJsonObject, type JsonObject } from "./ordered_json.ts";

// Readers of single values: a missing one is null, one of another kind fails.

function wrong(key: string, wanted: string): Error {
  return new TypeError(`"${key}" is no ${wanted}`);
}

export function requireObject(value: unknown, name: string): JsonObject {
  if (!isJsonObject(value)) throw wrong(name, "object");
  return value;
}

export function readText(object: JsonObject, key: string): string | null {
  const value = object[key] ?? null;
  if (value !== null && typeof value !== "string") throw wrong(key, "text");
  return value;
}

export function requireText(object: JsonObject, key: string): string {
  const value = object[key];
  if (typeof value !== "string") throw wrong(key, "text");
  return value;
}

export function readBool(object: JsonObject, key: string): boolean | null {
  const value = object[key] ?? null;
  if (value !== null && typeof value !== "boolean") throw wrong(key, "yes or no");
  return value;
}

export function readInteger(object: JsonObject, key: string): number | null {
  const value = object[key] ?? null;
  if (value !== null && !Number.isSafeInteger(value)) throw wrong(key, "whole number");
  return value as number | null;
}

/** Null and missing give an empty list; one bad element fails the whole. */
export function readList<T>(object: JsonObject, key: string, element: (value: unknown) => T): T[] {
  const value = object[key] ?? [];
  if (!Array.isArray(value)) throw wrong(key, "list");
  return value.map(element);
}

export function requireTextValue(value: unknown): string {
  if (typeof value !== "string") throw new TypeError("A value is no text");
  return value;
}

/** The member with exactly this name. */
export function requireMember<T extends string>(members: readonly T[], value: unknown, name: string): T {
  const member = members.find((candidate) => candidate === value);
  if (member === undefined) throw wrong(name, `one of ${members.join(", ")}`);
  return member;
}

/** Names and texts of a request's headers; none when there is no such object. */
export function readHeaders(object: JsonObject): Record<string, string> {
  const headers = isJsonObject(object.headers) ? object.headers : {};
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, requireTextValue(value)]));
}
