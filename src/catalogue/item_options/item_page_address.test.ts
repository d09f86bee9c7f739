/*
 * Checks which of a title's two references becomes its page address, and which ones are refused.
 */
import { expect, test } from "vitest";
import type { AppStateController } from "../../app_state/app_state_controller.ts";
import { put } from "../../services/registry.ts";
import { catalogueSiteFromJson } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { itemPageAddress } from "./item_page_address.ts";

/**
 * The base has a path of its own, which "/a" replaces: the result is /a, not /films/a.
 */
const site = catalogueSiteFromJson({ id: "s", name: "Site", urlBase: "https://site.example/films/" });
// Only sites is needed, as itemPageAddress reads nothing else from the controller.
put("appStateController", { sites: new Map([["s", site]]) } as unknown as AppStateController);

// The text "null" counts as missing and gives way to "/b". A refused detailsUrl doesn't: the last
// row gives null although "/b" is there.
test.each([
  [{ detailsUrl: "/a" }, "/b", "https://site.example/a"],
  [{ detailsUrl: "null" }, "/b", "https://site.example/b"],
  [{}, "https://other.example/b", "https://other.example/b"],
  [{}, "b", null],
  [{ detailsUrl: "javascript:alert(1)" }, "/b", null],
])("The page of a title with %j and the site's reference %j", (dataExtra, reference, address) => {
  const idProvPairsSlug = JSON.stringify({ s: reference });
  const item = ItemBox.make({ id: "1", title: "A", type: "movie", updatedAt: 0, idSite: "s", idProvPairsSlug });
  expect(itemPageAddress({ ...item, dataExtra: new Map(Object.entries(dataExtra)) })).toBe(address);
});
