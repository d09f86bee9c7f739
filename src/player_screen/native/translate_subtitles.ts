/*
 * Offers the translations kept for a title as native subtitle entries, and makes new ones when the
 * native player asks for them. Both sides use the item's identity key: the listener sets it on the
 * cache before it translates, and the listing asks the cache by it. A request passes from the
 * listener to the translating function, which gets two checks that tell it when to stop and when
 * to keep quiet.
 */
import {
  hasCueLines,
  SubtitleTranslationCancelled,
  translateSubtitleWithCache,
} from "../../player/subtitles/translation/translate_subtitle.ts";
import { fileAddress } from "../../player/video/engine_source.ts";
import { find } from "../../services/registry.ts";
import { itemIdentityKey } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { NativeSubtitleEntry } from "../../shared/native_player.ts";
import { pick } from "../../ui_kit/index.ts";
import { addNativeSubtitle, listenToNativePlayer, showNativeMessage } from "./native_player_client.ts";
import type { NativePlayerEvent } from "./native_player_event.ts";

type Command = Extract<NativePlayerEvent, { type: "command" }>;

const translatedLabel = (label: string) => `${label} ${pick("(traducido)", "(translated)")}`;

/** The translations that were made for a title before. */
export async function keptTranslations(item: ItemBox | null): Promise<NativeSubtitleEntry[]> {
  // Without an item there is no identity key to look up, so nothing is kept for it.
  if (!item) return [];
  try {
    const entries = await find("activeTranslationCache").listTranslatedSubtitles(itemIdentityKey(item));
    return entries.map(({ filePath, language, label }) => ({
      uri: fileAddress(filePath),
      language,
      label: translatedLabel(label),
      mimeType: null,
      selectedByDefault: false,
    }));
  } catch (error) {
    // A failed read costs only the kept subtitles: the caller gets an empty list and no rejection.
    log(`Kept subtitle translations could not be read: ${errorText(error)}`);
    return [];
  }
}

/**
 * Translates what the native player's viewer asks for, one subtitle at a time, until the answered function is called.
 * `played` answers the medium that plays; what was made for an earlier one isn't shown any more.
 */
export function translateForNativePlayer(played: () => { readonly item: ItemBox | null } | null): () => void {
  // Belongs to one registration of the listener, so its events share it; a request that comes
  // meanwhile is refused with a message.
  let isRunning = false;
  return listenToNativePlayer(async (event) => {
    if (event.type !== "command" || event.name !== "translate") return;
    if (isRunning) return tell(pick("Ya se está traduciendo un subtítulo", "A subtitle is being translated already"));
    isRunning = true;
    // Taken before the first wait, as the medium that the subtitle belongs to. The stale check
    // compares by identity, so the same film played again as a new object counts as another
    // medium.
    const medium = played();
    // Null when nothing plays or when the medium belongs to no item.
    find("activeTranslationCache").currentMediaKey = medium?.item ? itemIdentityKey(medium.item) : null;
    tell(pick("Traduciendo el subtítulo…", "Translating the subtitle…"));
    await translate(event, {
      // Work stops only when nothing plays any more. If film A gives way to film B, this stays
      // false while `isStale` turns true: the translation is finished but not added to B.
      isCancelled: () => played() === null,
      isStale: () => played() !== medium,
    });
    isRunning = false;
  });
}

async function translate(
  { content, language, label }: Command,
  { isCancelled, isStale }: Readonly<Record<"isCancelled" | "isStale", () => boolean>>,
): Promise<void> {
  // An empty text, an absent language or a text without cue lines ends here, before the
  // translation is asked for.
  if (!content || !language || !hasCueLines(content)) {
    return tell(pick("No se pudo leer el subtítulo", "The subtitle could not be read"));
  }
  const name = label ?? language;
  try {
    const translated = await translateSubtitleWithCache({ text: content, label: name, language, isCancelled });
    // Asked after the wait, because the medium may have changed while the text was being
    // translated.
    if (isStale()) return;
    await addNativeSubtitle(translatedLabel(name), language, { content: translated });
    tell(pick("Subtítulo traducido", "Subtitle translated"));
  } catch (error) {
    if (error instanceof SubtitleTranslationCancelled) return;
    log(`Subtitle translation failed: ${errorText(error)}`);
    if (!isStale()) tell(pick("No se pudo traducir el subtítulo", "The subtitle could not be translated"));
  }
}

function tell(text: string): void {
  void showNativeMessage(text).catch(() => {});
}
