import { errorText, log } from "../log.ts";
import type { ItemBox } from "../messages/index.ts";
import { itemBoxFromJson } from "./item_box_json.ts";

/** The titles of an answer from outside, each once; one that can't be read doesn't cost the others. */
export function readableItems(
  answer: unknown,
  onFault = (error: unknown) => log(`A title was left out: ${errorText(error)}`),
): ItemBox[] {
  const items = new Map<string, ItemBox>();
  for (const value of Array.isArray(answer) ? answer : []) {
    try {
      const item = itemBoxFromJson(value);
      if (!items.has(item.id)) items.set(item.id, item);
    } catch (error) {
      onFault(error);
    }
  }
  return [...items.values()];
}
