/*
 * Finds the web page of a title from its details address or, failing that, from the reference
 * stored for its site.
 */
import { find } from "../../services/registry.ts";
import { extraTextOf } from "../../shared/items/index.ts";
import { jsonMapOrEmpty } from "../../shared/json/json_in_text.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { webAddress } from "../../shared/web_address.ts";

/** The title's page on its catalogue site; null when there is none or it isn't a web page. */
export function itemPageAddress(item: ItemBox): string | null {
  const site = item.idSite === null ? null : find("appStateController").sites.get(item.idSite);
  const reference = extraTextOf(item, "detailsUrl") ?? siteReference(item);
  // Only http(s) addresses and paths from the root pass; "b" or another scheme ends here, before
  // the base is applied.
  if (!reference || !/^(https?:\/\/|\/)/i.test(reference)) return null;
  return webAddress(reference, site?.urlBase || undefined)?.href ?? null;
}

/**
 * The text is a JSON object keyed by site id: {"s":"/b"} gives "/b" for the site "s". Values other
 * than text give null.
 */
function siteReference({ idProvPairsSlug, idSite }: ItemBox): string | null {
  const reference = idSite === null ? null : jsonMapOrEmpty(idProvPairsSlug)[idSite];
  return typeof reference === "string" ? reference.trim() : null;
}
