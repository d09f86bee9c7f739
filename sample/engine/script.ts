import { readFileSync } from "node:fs";
import { sites } from "../sites/site_list.ts";

/** In the order in which they build on each other. */
const parts = [
  "application",
  "world",
  "items",
  "configuration",
  "pages",
  "search",
  "details",
  "options",
  "links",
  "methods",
];

/**
 * The engine script as one classic script. Its sources are modules, so that each can be read and checked by itself;
 * here they lose their imports and exports and share one scope.
 */
export function engineScript(worldUrl: string, adIdManager: unknown = null): string {
  const siteMap = Object.fromEntries(
    sites.map((site) => [
      site.id,
      {
        id: site.id,
        name: site.name,
        alias: site.alias,
        urlBase: `${worldUrl}/sites/${site.id}`,
        prefix: site.id,
        sublabel: site.sublabel,
        enabled: true,
        isTorrent: site.catalogType === "torrent",
        lang: site.language,
        labels: site.labels,
        catalogType: site.catalogType,
      },
    ]),
  );
  const body = parts
    .map((part) => readFileSync(new URL(`${part}.js`, import.meta.url), "utf8"))
    .join("\n")
    .replace(/^import [^;]*;\n/gm, "")
    .replace(/^export /gm, "")
    .replace('"__WORLD_URL__"', () => JSON.stringify(worldUrl))
    .replace('"__SITES__"', () => JSON.stringify(siteMap))
    .replace('"__ADS__"', () => JSON.stringify(adIdManager));
  return `(() => {\n"use strict";\n${body}})();\n`;
}
