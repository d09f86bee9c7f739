import { find, findOrNull } from "../../services/registry.ts";
import { detailsRoutePath } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

/** An episode offers its ways to play, a film or series opens its page. */
export function openTitle(item: ItemBox): void {
  if (item.type === "episode") {
    void find("mediaActionsService").showPlayOptionsForItem(item);
    return;
  }
  const route = detailsRoutePath(item.id);
  const ads = findOrNull("adsManager");
  if (ads) void ads.navigateWithInterstitial({ route, screen: "details", arguments: item, kind: "toNamed" });
  else void find("navigator").toNamed(route, item);
}
