import { pick } from "../../ui_kit/index.ts";

/** Takes a label of the provider, such as "1 · Episodios 1-50". */
export const seasonName = (label: string) =>
  pick(`Temporada ${label}`, `Season ${label.replace("Episodios", "Episodes")}`);

export const searchHint = () => pick("T2 E15, E15 o parte del título", "S2 E15, E15, or part of the title");

export const nothingFoundText = (query: string) =>
  `${pick("No se encontró ningún episodio para", "No episode was found for")} “${query}”.`;

export const noEpisodesText = () => pick("No se encontraron episodios", "No episodes were found");
