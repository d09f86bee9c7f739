let languageCode = "en_US";

/** Which language the name tables of genres and categories use. */
export function setNameLanguage(code: string): void {
  languageCode = code;
}

export function inNameLanguage(spanish: string, english: string): string {
  return languageCode.startsWith("es") ? spanish : english;
}
