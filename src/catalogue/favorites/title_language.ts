import { find } from "../../services/registry.ts";

/** A setting: the language has changed once. Until then all titles are called as they were stored. */
export const languageChangedKey = "titleLanguageChanged";
const lastLanguageKey = "lastTitleLanguage";

/** The device's language counts too, as long as none is chosen in the settings. */
export async function noteLanguageOfStart(): Promise<void> {
  const box = find("persistentBox");
  const language = find("themeService").strings.peek().languageCode;
  const last = await box.get(lastLanguageKey);
  if (last === language) return;
  if (last !== null) void box.set(languageChangedKey, true);
  void box.set(lastLanguageKey, language);
}
