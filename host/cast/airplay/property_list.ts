import createBinaryList from "bplist-creator";
import { parseBuffer } from "bplist-parser";
import { isJsonObject, type JsonObject } from "../../../src/shared/json/ordered_json.ts";

export const propertyListType = "application/x-apple-binary-plist";

export function writePropertyList(values: JsonObject): Buffer {
  return createBinaryList(values);
}

/** Null when it holds no named values. */
export function readPropertyList(bytes: Buffer): JsonObject | null {
  try {
    const [content] = parseBuffer(bytes);
    return isJsonObject(content) ? content : null;
  } catch {
    return null;
  }
}
