/*
 * Builds the texts of the episode search, as functions so that `pick` chooses the language at each
 * call.
 */
import { pick } from "../../ui_kit/index.ts";

export const searchHint = () => pick("T2 E15, E15 o parte del título", "S2 E15, E15, or part of the title");

export const nothingFoundText = (query: string) =>
  `${pick("No se encontró ningún episodio para", "No episode was found for")} “${query}”.`;
