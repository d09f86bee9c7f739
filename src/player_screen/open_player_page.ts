import { find } from "../services/registry.ts";
import type { ItemBox } from "../shared/messages/index.ts";

export interface PlayerPageArguments {
  /** Which of the loaded options to begin with. */
  readonly indexSelectedPlayOpt: number;
  readonly itemBox?: ItemBox;
}

let isOpen = false;

/** Ends with the page's result when it is closed; null at once when a player is open already. */
export async function openPlayerPage(args: PlayerPageArguments): Promise<unknown> {
  const navigator = find("navigator");
  if (isOpen || navigator.currentRoute.value === "/playervideo") return null;
  isOpen = true;
  try {
    return await navigator.toNamed("/playervideo", args);
  } finally {
    isOpen = false;
  }
}
