import { effect } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { detailsRoutePath, itemBoxFromJson, itemBoxToJson } from "../../shared/items/index.ts";
import { jsonText, parseJson } from "../../shared/json/ordered_json.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

const key = "openedTitles";
const maxTitles = 50;
const titleRoute = "/details/";

/**
 * Remembers the titles whose pages were opened: a bookmark or a copied address names only their ids. What leaves the
 * history is forgotten here too.
 */
export function rememberOpenedTitles(): () => void {
  const stopListening = find("persistentBox").onHistoryRemoved((id) => void forget(id));
  const stopFollowing = effect(() => {
    const page = find("navigator").pages.value.at(-1);
    if (page?.name.startsWith(titleRoute) && page.arguments) void remember(page.arguments as ItemBox);
  });
  return () => {
    stopListening();
    stopFollowing();
  };
}

async function remember(item: ItemBox): Promise<void> {
  const others = (await readTitles()).filter(({ id }) => id !== item.id);
  await write([item, ...others.slice(0, maxTitles - 1)]);
}

async function forget(historyId: string | null): Promise<void> {
  // An episode is stored under an id that names it too
  const title = historyId?.split("||")[0];
  await write(title === undefined ? [] : (await readTitles()).filter(({ id }) => id !== title));
}

function write(titles: readonly ItemBox[]): Promise<void> {
  const texts = titles.map((title) => jsonText(itemBoxToJson(title)));
  return platform().preferences.setStringList(key, texts);
}

/** What a title's page was opened with; null when that was too long ago, and for every other page. */
export async function openedTitle(name: string): Promise<ItemBox | null> {
  if (!name.startsWith(titleRoute)) return null;
  // As the browser writes it.
  const addressOf = ({ id }: ItemBox) => new URL(detailsRoutePath(id), "http://localhost").pathname;
  return (await readTitles()).find((title) => addressOf(title) === name) ?? null;
}

async function readTitles(): Promise<readonly ItemBox[]> {
  const texts = (await platform().preferences.getStringList(key)) ?? [];
  return texts.flatMap((text) => {
    try {
      return [itemBoxFromJson(parseJson(text))];
    } catch {
      return [];
    }
  });
}
