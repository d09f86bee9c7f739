/*
 * Turns the engine's answer into a title and its pages; a missing title or a `pages` that is no
 * array becomes null, not an error.
 */
import type { ItemBoxPage } from "../../app_state/app_state_controller.ts";
import { itemBoxFromJson } from "../../shared/items/index.ts";
import type { JsonObject } from "../../shared/json/ordered_json.ts";

/** Fails when the entry can't be read. */
export function itemBoxPageFromJson({ itemBox, pages }: JsonObject): ItemBoxPage {
  return {
    itemBox: itemBox === null || itemBox === undefined ? null : itemBoxFromJson(itemBox),
    pages: Array.isArray(pages) ? pages : null,
  };
}
