/*
 * Ties translated subtitles to a title through `itemIdentityKey`: the same key tells the cache
 * what to keep and later lists it, so both places must go on using it. What is listed becomes file
 * sources with a name for the menu.
 */
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { translationLanguageNames } from "../../player_kit/subtitles/translation/translation_languages.ts";
import { find } from "../../services/registry.ts";
import { itemIdentityKey } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick } from "../../ui_kit/index.ts";

/** The title whose translations are kept from now on; null: none. */
export function keepTranslationsOf(item: ItemBox | null): void {
  find("activeTranslationCache").currentMediaKey = item && itemIdentityKey(item);
}

/** The translated subtitles of a title that were made before. `withLanguage`: for a menu that doesn't show it itself. */
export async function keptTranslationSources(
  item: ItemBox | null,
  { withLanguage }: { readonly withLanguage: boolean },
): Promise<readonly TarvixSubtitlesSource[]> {
  if (!item) return [];
  try {
    const entries = await find("activeTranslationCache").listTranslatedSubtitles(itemIdentityKey(item));
    return entries.map(({ label, language, filePath }) => {
      // A label "Main" in a language "xx" that has no known name becomes "Main · xx"; without
      // `withLanguage` it is "Main (translated)" or the Spanish form.
      const name = withLanguage
        ? `${label} · ${translationLanguageNames.get(language) ?? language}`
        : translatedLabel(label);
      return createSubtitlesSource({ type: "file", name, urls: [filePath], language });
    });
  } catch (error) {
    // A failed read ends here with an empty list, so callers needn't handle it.
    log(`Kept subtitle translations could not be read: ${errorText(error)}`);
    return [];
  }
}

export function translatedLabel(label: string): string {
  return `${label} ${pick("(traducido)", "(translated)")}`;
}
