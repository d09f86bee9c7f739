import { randomFrom } from "../catalogue/random.ts";
import { type Title, titles } from "../catalogue/titles.ts";

/** A made-up web site that offers titles: what the engine script reads its data from. */
export type Site = {
  id: string;
  name: string;
  alias: string;
  sublabel: { readonly es: string; readonly en: string };
  language: "es" | "en";
  catalogType: "streaming" | "torrent";
  labels: ("video" | "cast" | "maintenance" | "vpn")[];
  /** How long an answer takes, in milliseconds. */
  delay: [least: number, most: number];
  /** Every so many answers one is a failure; 0 for never. */
  failsEvery: number;
  /** What its sources are called; no other site has them, so that a title's sources can be told apart. */
  servers: string[];
  titles: Title[];
};

/** The title whose first source is dead stands on one site only, so that its sources come in a known order. */
export const titleWithDeadSource = "seven-keys";
/** The title with a source that the user has to open on a page. */
export const titleBehindDoor = "night-in-the-greenhouse";
/** The title that also runs as a live stream. */
export const titleWithLiveStream = "frequency-88";
/** The title that plays from a torrent only. */
export const titleInTorrentOnly = "run-abril";
/** The title that two sites offer, whose seasons come split and out of order. */
export const titleWithSplitSeasons = "saffron-heart";

function selection(site: string, share: number, always: string[] = [], kinds = ["movie", "tv"]): Title[] {
  return titles.filter(
    (title) =>
      kinds.includes(title.kind) &&
      title.slug !== titleWithDeadSource &&
      (always.includes(title.slug) ||
        (title.slug !== titleWithSplitSeasons && randomFrom(`${site} ${title.slug}`).next() < share)),
  );
}

export const sites: Site[] = [
  {
    id: "Lumora1",
    name: "Lumora",
    alias: "Lumora",
    sublabel: { es: "Cine y series", en: "Films and series" },
    language: "es",
    catalogType: "streaming",
    labels: ["video", "cast"],
    delay: [15, 60],
    failsEvery: 0,
    servers: ["Norte", "Cumbre", "Delta", "Sauce", "Alba"],
    titles,
  },
  {
    id: "Lumora",
    name: "Lumora World",
    alias: "World",
    sublabel: { es: "Películas de todo el mundo", en: "Films from everywhere" },
    language: "en",
    catalogType: "streaming",
    labels: ["video", "cast"],
    delay: [40, 160],
    failsEvery: 0,
    servers: ["Harbour", "Meadow"],
    titles: selection("Lumora", 0.5, [titleWithSplitSeasons]),
  },
  {
    id: "marea",
    name: "Marea Lenta",
    alias: "Marea",
    sublabel: { es: "Sin prisa", en: "In no hurry" },
    language: "es",
    catalogType: "streaming",
    labels: ["video"],
    delay: [1800, 3200],
    failsEvery: 0,
    servers: ["Ola", "Coral"],
    titles: selection("marea", 0.2),
  },
  {
    id: "bruma",
    name: "Bruma",
    alias: "Bruma",
    sublabel: { es: "A ratos", en: "Now and then" },
    language: "es",
    catalogType: "streaming",
    labels: ["video", "maintenance"],
    delay: [80, 400],
    failsEvery: 5,
    servers: ["Niebla", "Rocío"],
    titles: selection("bruma", 0.2),
  },
  {
    id: "semilla",
    name: "Semilla",
    alias: "Semilla",
    sublabel: { es: "Torrents", en: "Torrents" },
    language: "es",
    catalogType: "torrent",
    labels: ["video"],
    delay: [60, 200],
    failsEvery: 0,
    servers: ["Enjambre"],
    titles: selection("semilla", 0.3, [], ["movie"]),
  },
];

export const siteById = new Map(sites.map((site) => [site.id, site]));
