/*
 * Holds the catalogue's fixed wording in two languages, plus some plain name lists. Genre, country
 * and saga labels are Pair strings, Spanish first and English second, which textOf splits into a
 * Text with one entry per language. languageNames departs from that: its tuples give a language's
 * own name and its English name, so textOf does not apply to them.
 */
import type { Pair } from "./series_data.ts";

export type Language = "es" | "en";
/**
 * Record over the Language union makes both keys compulsory, so adding a language stops textOf
 * from compiling until it returns that entry too.
 */
export type Text = Record<Language, string>;

export function textOf(pair: Pair): Text {
  // The separator is the bar with a space on each side: "Terror | Horror" gives es "Terror" and en
  // "Horror". The cast checks nothing at run time; without the separator en would be undefined,
  // and a third part would be dropped.
  const [es, en] = pair.split(" | ") as [string, string];
  return { es, en };
}

/**
 * Integer-like keys are enumerated in ascending order, not as written, so Object.keys starts with
 * 12 although 28 stands first. Code that lists genres can't rely on the order here.
 */
export const genreNames: Record<number, Pair> = {
  28: "Acción | Action",
  12: "Aventura | Adventure",
  16: "Animación | Animation",
  35: "Comedia | Comedy",
  80: "Crimen | Crime",
  99: "Documental | Documentary",
  18: "Drama | Drama",
  10751: "Familiar | Family",
  14: "Fantasía | Fantasy",
  36: "Historia | History",
  27: "Terror | Horror",
  10402: "Música | Music",
  9648: "Misterio | Mystery",
  10749: "Romance | Romance",
  878: "Ciencia ficción | Science Fiction",
  53: "Suspenso | Thriller",
  10752: "Bélica | War",
  37: "Western | Western",
  10759: "Acción y aventura | Action & Adventure",
  10762: "Infantil | Kids",
  10765: "Ciencia ficción y fantasía | Sci-Fi & Fantasy",
  10766: "Telenovela | Soap",
  10768: "Guerra y política | War & Politics",
};

/**
 * Keys are upper-case here and lower-case in languageNames: "ES" leads to España, "es" to Español.
 * A key that isn't listed yields undefined.
 */
export const countryNames: Record<string, Pair> = {
  AD: "Andorra | Andorra",
  AR: "Argentina | Argentina",
  AT: "Austria | Austria",
  CA: "Canadá | Canada",
  CL: "Chile | Chile",
  CO: "Colombia | Colombia",
  DE: "Alemania | Germany",
  ES: "España | Spain",
  FR: "Francia | France",
  GB: "Reino Unido | United Kingdom",
  IE: "Irlanda | Ireland",
  IS: "Islandia | Iceland",
  IT: "Italia | Italy",
  JP: "Japón | Japan",
  KR: "Corea del Sur | South Korea",
  MX: "México | Mexico",
  NO: "Noruega | Norway",
  NZ: "Nueva Zelanda | New Zealand",
  PE: "Perú | Peru",
  PL: "Polonia | Poland",
  PT: "Portugal | Portugal",
  RS: "Serbia | Serbia",
  SE: "Suecia | Sweden",
  US: "Estados Unidos | United States of America",
  UY: "Uruguay | Uruguay",
};

/** Name in its own language, name in English. */
export const languageNames: Record<string, [own: string, english: string]> = {
  de: ["Deutsch", "German"],
  en: ["English", "English"],
  es: ["Español", "Spanish"],
  fr: ["Français", "French"],
  is: ["Íslenska", "Icelandic"],
  it: ["Italiano", "Italian"],
  ja: ["日本語", "Japanese"],
  ko: ["한국어", "Korean"],
  no: ["Norsk", "Norwegian"],
  pl: ["Polski", "Polish"],
  pt: ["Português", "Portuguese"],
  sr: ["Srpski", "Serbian"],
  sv: ["Svenska", "Swedish"],
};

/**
 * "as const satisfies" checks each entry's shape yet keeps the exact keys and literal ids in the
 * type, so sagaNames.halia.id has type 803 and a misspelt saga key is a compile error. A plain
 * Record annotation would lose both.
 */
export const sagaNames = {
  mapmaker: {
    id: 801,
    name: "Las islas de Sal - Colección | The Salt Isles Collection",
    overview:
      "Una cartógrafa, un compás que señala lo que falta y un archipiélago que nunca amanece en el mismo sitio. | A mapmaker, a compass that points to whatever is missing and an archipelago that never wakes up in the same place.",
  },
  portuen: {
    id: 802,
    name: "Portuen - Colección | The Portuen Collection",
    overview:
      "Los tres casos de la inspectora Maite Lasarte en el puerto donde nació. | The three cases of Inspector Maite Lasarte in the harbour town where she was born.",
  },
  halia: {
    id: 803,
    name: "Halia - Colección | The Halia Collection",
    overview:
      "La estación más lejana jamás construida, y lo que volvió de ella. | The most distant station ever built, and what came back from it.",
  },
} as const satisfies Record<string, { id: number; name: Pair; overview: Pair }>;

export const companies = [
  "Cine Bahía",
  "Tres Cumbres Films",
  "Linterna Azul",
  "Paper Moth Pictures",
  "Norte Sur",
  "Ninth Wave",
];

export const networks = ["Canal Norte", "Telesol", "Cumbre TV", "Meridian", "Canal Pipa"];

/** Names for the supporting characters that a title's data leaves open. */
export const walkOns: Record<"f" | "m", string[]> = {
  f: [
    "Adela",
    "Bruna",
    "Celia",
    "Dana",
    "Elvira",
    "Flora",
    "Gloria",
    "Irma",
    "Jara",
    "Linda",
    "Moira",
    "Nora",
    "Olalla",
    "Petra",
    "Rita",
    "Silvia",
  ],
  m: [
    "Abel",
    "Bruno",
    "Ciro",
    "Darío",
    "Efrén",
    "Félix",
    "Gael",
    "Hugo",
    "Isaac",
    "Leo",
    "Marcos",
    "Néstor",
    "Otto",
    "Pablo",
    "Rubén",
    "Saúl",
  ],
};
