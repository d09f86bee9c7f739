import { find, findOrNull, type ServiceName } from "../../services/registry.ts";
import { detailsRoutePath } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

interface PlayOptions {
  showPlayOptionsForItem(item: ItemBox): unknown;
}

/** What a tap on a card does: an episode offers its ways to play, a film or series opens its page. */
export function openItem(item: ItemBox): void {
  if (item.type === "episode") {
    // Its subsystem declares the service together with its type.
    const actions = find("mediaActionsService" as ServiceName) as unknown as PlayOptions;
    void actions.showPlayOptionsForItem(item);
    return;
  }
  const route = detailsRoutePath(item.id);
  const ads = findOrNull("adsManager");
  if (ads) void ads.navigateWithInterstitial({ route, screen: "details", arguments: item, kind: "toNamed" });
  else void find("navigator").toNamed(route, item);
}
