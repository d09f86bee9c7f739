import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

declare module "../../services/registry.ts" {
  interface Services {
    itemOpener: ItemOpener;
  }
}

/** What the cards need from the pages of the titles. */
export interface ItemOpener {
  openItem(item: ItemBox): void;
}

/** What a tap on a card does. */
export function openItem(item: ItemBox): void {
  find("itemOpener").openItem(item);
}
