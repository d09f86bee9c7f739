import { itemBoxFromJson } from "../shared/items/index.ts";
import { errorText, log } from "../shared/log.ts";
import type { ItemBox } from "../shared/messages/index.ts";

/** The titles of an engine's answer; one that can't be read doesn't cost the others. */
export function readableTitles(answer: unknown): ItemBox[] {
  return (Array.isArray(answer) ? answer : []).flatMap((value) => {
    try {
      return [itemBoxFromJson(value)];
    } catch (error) {
      log(`A title was left out: ${errorText(error)}`);
      return [];
    }
  });
}
