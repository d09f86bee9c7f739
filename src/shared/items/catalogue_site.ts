/*
 * Reads a catalogue site's JSON into a checked CatalogueSite, writes one back, and answers two
 * yes-or-no questions about sites. Defaults are settled on reading: missing texts become empty
 * strings, while missing flags, language and labels stay null. The writer uses the same field
 * names, so its result can be read again.
 */
import type { JsonObject } from "../json/ordered_json.ts";
import { readBool, readList, readText, requireMember, requireObject, requireText } from "../json/read_json.ts";

/**
 * The type below is derived from this list, so a value added here is accepted by the reader and
 * the type at once.
 */
const catalogTypes = ["streaming", "torrent"] as const;
export type SiteCatalogType = (typeof catalogTypes)[number];
const siteLabels = ["video", "cast", "maintenance", "vpn"] as const;
export type TypeLabelProvider = (typeof siteLabels)[number];

/** A catalogue site as the content engine describes it. */
export interface CatalogueSite {
  readonly id: string;
  readonly name: string;
  readonly alias: string;
  readonly urlBase: string;
  readonly prefix: string;
  readonly sublabel: string;
  readonly enabled: boolean | null;
  readonly isTorrent: boolean | null;
  readonly lang: string | null;
  readonly labels: readonly TypeLabelProvider[] | null;
  /**
   * An absent or unrecognised value is read as "streaming", whereas an unknown label makes the
   * whole read fail.
   */
  readonly catalogType: SiteCatalogType;
}

/** Fails on a missing id, a value of the wrong kind and an unknown label. */
export function catalogueSiteFromJson(value: unknown): CatalogueSite {
  const site = requireObject(value, "site");
  const textOrEmpty = (key: string) => readText(site, key) ?? "";
  return {
    id: requireText(site, "id"),
    name: textOrEmpty("name"),
    alias: textOrEmpty("alias"),
    urlBase: textOrEmpty("urlBase"),
    prefix: textOrEmpty("prefix"),
    sublabel: textOrEmpty("sublabel"),
    enabled: readBool(site, "enabled"),
    isTorrent: readBool(site, "isTorrent"),
    lang: readText(site, "lang"),
    labels:
      (site.labels ?? null) === null ? null : readList(site, "labels", (l) => requireMember(siteLabels, l, "labels")),
    catalogType: catalogTypes.find((type) => type === site.catalogType) ?? "streaming",
  };
}

export function catalogueSiteToJson(site: CatalogueSite): JsonObject {
  const { id, name, alias, urlBase, prefix, sublabel, labels, enabled, isTorrent, lang, catalogType } = site;
  return { id, name, alias, urlBase, prefix, sublabel, labels, enabled, isTorrent, lang, catalogType };
}

/** The application's own catalogue, whose genre pages work for titles of every site. */
export function isOwnCatalogueSite(siteId: string | null): boolean {
  return siteId === "Lumora" || siteId === "Lumora1";
}

/**
 * Either mark is enough: a site whose isTorrent is null or false still counts when its catalogType
 * is "torrent".
 */
export function isTorrentSite({ isTorrent, catalogType }: CatalogueSite): boolean {
  return isTorrent === true || catalogType === "torrent";
}
