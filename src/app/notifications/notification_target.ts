/*
 * Turns the data that comes with a notification into what a tap on it opens: a title, a web
 * address or nothing. Text is parsed first and then takes the same path as data that is already an
 * object, so both forms follow the same rules.
 */
import { itemBoxFromJson } from "../../shared/items/index.ts";
import { isJsonObject, type JsonObject, parseJson, parseJsonOrNull } from "../../shared/json/ordered_json.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { isWholeWebAddress } from "../../shared/web_address.ts";

export interface DetailsNotificationTarget {
  readonly kind: "details";
  readonly item: ItemBox;
}

export interface UrlNotificationTarget {
  readonly kind: "url";
  readonly address: string;
}

export interface NoNotificationTarget {
  readonly kind: "none";
}

/** What a tap on a notification opens. */
export type NotificationTarget = DetailsNotificationTarget | UrlNotificationTarget | NoNotificationTarget;

const none: NoNotificationTarget = { kind: "none" };

/** A title comes before an address. */
export function parseNotificationTarget(payload: JsonObject): NotificationTarget {
  const item = readItem(payload.itemBox);
  if (item) return { kind: "details", item };
  const address = typeof payload.url === "string" ? payload.url.trim() : "";
  return isWholeWebAddress(address) ? { kind: "url", address } : none;
}

export function parseNotificationPayload(payload: string | null): NotificationTarget {
  const value = payload ? parseJsonOrNull(payload) : null;
  return isJsonObject(value) ? parseNotificationTarget(value) : none;
}

/**
 * The item may be an object or JSON text. Whatever throws on the way ends as null, so a broken
 * item still leaves the address its turn.
 */
function readItem(value: unknown): ItemBox | null {
  try {
    const item = itemBoxFromJson(typeof value === "string" ? parseJson(value) : value);
    // An item with an empty id counts as no item.
    return item.id ? item : null;
  } catch {
    return null;
  }
}
