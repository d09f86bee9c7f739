import { openContentOption } from "../../content_engine/options/opened_content.ts";
import { platform } from "../../platform/index.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import type { PlayerPageArguments } from "./open_player_page.ts";

/**
 * An address that plays without a page of its own gets one when the application is loaded anew, until the answered function
 * is called. `positionMs`: where it is by then.
 */
export function keepOpenedAddress(source: TarvixDataSource, title: string, positionMs: () => number): () => void {
  if (source.type !== "network") return () => {};
  const keep = (args: PlayerPageArguments | null) =>
    find("navigator").keepPage(args && { name: "/playervideo", arguments: args });
  const stop = platform().lifecycle.onChange((state) => {
    const option = openContentOption(source, title);
    keep(state === "detached" ? { indexSelectedPlayOpt: 0, option, lostPlaceMs: positionMs() } : null);
  });
  return () => {
    stop();
    keep(null);
  };
}
