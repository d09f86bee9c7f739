import { appStrings, pick } from "../ui_kit/index.ts";

/** The catalogue has these in English whatever the language it is asked in. */
const inSpanish: Readonly<Record<string, string>> = {
  Rumored: "Rumoreada",
  Planned: "Planeada",
  Pilot: "Piloto",
  "In Production": "En producción",
  "Post Production": "En posproducción",
  Released: "Estrenada",
  "Returning Series": "En emisión",
  Ended: "Finalizada",
  Canceled: "Cancelada",
  Director: "Dirección",
  Creator: "Creación",
  Screenplay: "Guion",
  Writer: "Guion",
  Story: "Historia",
  Novel: "Novela",
  Producer: "Producción",
  "Executive Producer": "Producción ejecutiva",
  "Original Music Composer": "Música original",
  "Director of Photography": "Fotografía",
  Editor: "Montaje",
  "Production Design": "Diseño de producción",
  "Art Direction": "Dirección de arte",
  "Costume Design": "Vestuario",
};

/** Of a title's status or a crew member's job; what isn't known stays as it came. */
export function catalogueTerm(term: string): string {
  return pick(inSpanish[term] ?? term, term);
}

/** Takes a code such as "KR", and the catalogue's name for when the code says nothing. */
export function countryName(code: string, name: string): string {
  try {
    return new Intl.DisplayNames(appStrings().languageCode, { type: "region", fallback: "none" }).of(code) ?? name;
  } catch {
    return name;
  }
}
