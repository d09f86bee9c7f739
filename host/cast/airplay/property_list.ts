import createBinaryList from "bplist-creator";
import { parseBuffer, setMaxExpandedObjectCount } from "bplist-parser";
import { isJsonObject, type JsonObject } from "../../../src/shared/json/ordered_json.ts";

/** Receivers send some hundred values. A short list may name the same ones again and again. */
setMaxExpandedObjectCount(20_000);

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
