import { isJsonObject } from "../../../src/shared/json/ordered_json.ts";

// Lenient readers for data from outside: what is missing or of another kind is null.

export type Fields = Readonly<Record<string, unknown>>;

export function fieldsOf(value: unknown): Fields {
  return isJsonObject(value) ? value : {};
}

export function listOf<T>(value: unknown, read: (fields: Fields) => T): T[] {
  return Array.isArray(value) ? value.map((entry) => read(fieldsOf(entry))) : [];
}

/** An empty text says as little as none. */
export function text(value: unknown): string | null {
  return typeof value === "string" && value.trim() !== "" ? value : null;
}

export function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => text(entry) !== null) : [];
}

export function decimal(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

export function whole(value: unknown): number | null {
  return Number.isSafeInteger(value) ? (value as number) : null;
}

/** A whole number that fits into 32 bits. */
export function small(value: unknown): number | null {
  return Number.isInteger(value) && (value as number) === ((value as number) | 0) ? (value as number) : null;
}
