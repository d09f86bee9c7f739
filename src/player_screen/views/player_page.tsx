/*
 * Ties one PlayerPageController to the life of the page and draws the player, the waiting notice
 * or nothing, as the controller's signals say.
 */
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { lazyView } from "../../ui_kit/index.ts";
import { PlayerPageController } from "../page/player_page_controller.ts";
import { WaitingForPlayer } from "./overlays/player_overlays.tsx";
import { PageViews } from "./player_page_views.tsx";
import "./player_page.css";

/** Most films play in the full-screen player. */
const PlayerFrame = lazyView(async () => (await import("../../page_player/frame/player_frame.tsx")).PlayerFrame);

/** Plays a title. Behind the full-screen player it shows nothing. */
export function PlayerPage() {
  const route = usePage();
  // Made in the state initializer, so drawing again keeps the same controller. The views come from
  // a factory because PageViews needs the finished page object.
  const [page] = useState(() => new PlayerPageController(route, (page) => new PageViews(page)));
  useEffect(() => () => page.dispose(), [page]);
  return (
    <main class="player-page" data-player-page data-autofocus>
      <Content page={page} />
    </main>
  );
}

function Content({ page }: { readonly page: PlayerPageController }) {
  const controller = page.controller.value;
  // Returning null also takes a mounted PlayerFrame off the page.
  if (page.isCovered.value || page.isClosing.value) return null;
  return controller ? <PlayerFrame controller={controller} /> : <WaitingForPlayer page={page} />;
}
