import { appStrings } from "../../ui_kit/index.ts";

/** "Español" for "es" or "spa", in the application's language; null for what is no language. */
export function languageName(code: string | null): string | null {
  if (!code) return null;
  try {
    const names = new Intl.DisplayNames(appStrings().languageCode, { type: "language", fallback: "none" });
    const name = names.of(Intl.getCanonicalLocales(code)[0]!);
    return name ? name[0]!.toUpperCase() + name.slice(1) : null;
  } catch {
    return null;
  }
}

/** Regions don't count; "es-419", "es" and "spa" are one language. */
export function sameLanguage(a: string | null, b: string | null): boolean {
  return a !== null && b !== null && baseOf(a) === baseOf(b);
}

function baseOf(code: string): string {
  try {
    return new Intl.Locale(code).language;
  } catch {
    return code.toLowerCase();
  }
}
