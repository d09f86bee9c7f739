import { pick } from "./app_localizations.ts";

export const seasonName = (label: string) => `${pick("Temporada", "Season")} ${label}`;

export const noEpisodesText = () => pick("No se encontraron episodios", "No episodes were found");
