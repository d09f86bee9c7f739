import { find } from "../../services/registry.ts";
import type { Cast, Item } from "../../shared/messages/index.ts";

/** `item` is the title in whose credits the person stands. */
export function openPersonDetails(item: Item, cast: Cast): void {
  void find("navigator").toNamed(`/persondetails/${cast.id}`, { item, cast });
}
