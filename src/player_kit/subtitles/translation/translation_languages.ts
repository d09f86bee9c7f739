/** Into which subtitles can be translated, by code; each under its own name. */
export const translationLanguageNames: ReadonlyMap<string, string> = new Map(
  Object.entries({
    es: "Español",
    en: "English",
    pt: "Português",
    fr: "Français",
    de: "Deutsch",
    it: "Italiano",
    ru: "Русский",
    ja: "日本語",
    ko: "한국어",
    zh: "中文",
    ar: "العربية",
    hi: "हिन्दी",
    tr: "Türkçe",
    pl: "Polski",
    nl: "Nederlands",
    sv: "Svenska",
    id: "Bahasa Indonesia",
    vi: "Tiếng Việt",
    th: "ไทย",
    uk: "Українська",
    cs: "Čeština",
    ro: "Română",
    el: "Ελληνικά",
    he: "עברית",
  }),
);

/** As the full-screen player is told. */
export function translateLanguages(): string[] {
  return [...translationLanguageNames].map(([code, name]) => `${code}|${name}`);
}
