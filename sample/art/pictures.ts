/*
 * Builds the file paths of pictures from catalogue keys, numbers and languages. The picture routes
 * take such names apart again at the hyphens, so a changed pattern has to be matched there.
 */
import type { Language } from "../catalogue/names.ts";
import type { Person } from "../catalogue/people.ts";
import type { Collection, Title } from "../catalogue/titles.ts";

/** "xx" is a poster without words. */
export type PosterLanguage = Language | "xx";

export const posterPath = (of: Title | Collection, language: PosterLanguage) => `/${of.key}-poster-${language}.jpg`;
export const backdropPath = (of: Title | Collection, variant = 1) => `/${of.key}-backdrop-${variant}.jpg`;
export const logoPath = (of: Title, language: Language) => `/${of.key}-logo-${language}.png`;
export const seasonPosterPath = (of: Title, season: number, language: Language) =>
  `/${of.key}-season-${season}-${language}.jpg`;
export const stillPath = (of: Title, season: number, episode: number) => `/${of.key}-still-${season}-${episode}.jpg`;
export const portraitPath = (person: Person, variant = 1) => `/person-${person.id}-${variant}.jpg`;
/**
 * Accents go, letters are lowered and spaces become underscores: "Años Luz" gives
 * /brand-anos_luz.png.
 */
export const brandPath = (name: string) =>
  `/brand-${name.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase().replace(/ /g, "_")}.png`;
