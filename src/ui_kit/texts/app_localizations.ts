import { platform } from "../../platform/index.ts";
import { findOrNull } from "../../services/registry.ts";

export type AppLocale = "es" | "en";

/** The texts of one language. */
export class AppLocalizations {
  readonly languageCode: AppLocale;

  constructor(languageCode: AppLocale) {
    this.languageCode = languageCode;
  }

  get isSpanish(): boolean {
    return this.languageCode === "es";
  }

  pick<T>(spanish: T, english: T): T {
    return this.isSpanish ? spanish : english;
  }

  /** The table in force; a view that reads it is drawn anew when the language changes. */
  static of(): AppLocalizations {
    return appStrings();
  }
}

const tables = { es: new AppLocalizations("es"), en: new AppLocalizations("en") };

export function lookupAppLocalizations(locale: AppLocale): AppLocalizations {
  return tables[locale];
}

/** Takes a language tag such as "es-MX". */
export function resolveAppLocale(locale: string): AppLocale {
  return /^es\b/i.test(locale) ? "es" : "en";
}

/** The table of the theme service, or that of the device's language before there is one. */
export function appStrings(): AppLocalizations {
  return findOrNull("themeService")?.strings.value ?? tables[resolveAppLocale(platform().device.locale)];
}

/** In the device's language: for what shows while the application's own may not be known. */
export function pickForDevice<T>(spanish: T, english: T): T {
  return tables[resolveAppLocale(platform().device.locale)].pick(spanish, english);
}

/** The Spanish or the English text, whichever language is in force. */
export function pick<T>(spanish: T, english: T): T {
  return appStrings().pick(spanish, english);
}
