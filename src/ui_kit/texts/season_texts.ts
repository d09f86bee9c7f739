import { pick } from "./app_localizations.ts";

/** Takes a label of the provider, such as "1 · Episodios 1-50". */
export const seasonName = (label: string) =>
  pick(`Temporada ${label}`, `Season ${label.replace("Episodios", "Episodes")}`);

export const noEpisodesText = () => pick("No se encontraron episodios", "No episodes were found");
