/*
 * Opens a page with a player on the navigator and waits until it is closed. The page adds a dark
 * title bar unless the controller's own controls show the title.
 */
import { useState } from "preact/hooks";
import { DarkColors } from "../../player_kit/controls/dark_colors.tsx";
import { find } from "../../services/registry.ts";
import { PageAppBar } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { PlayerFrame } from "./player_frame.tsx";
import "./standalone_player_page.css";

interface StandalonePlayerPageProps {
  readonly controller: TarvixController;
  readonly title: string;
}

/** A film that was opened from anywhere. Premium controls show the title themselves. */
function StandalonePlayerPage({ controller, title }: StandalonePlayerPageProps) {
  // Asked once, at the first draw, so the title bar neither comes nor goes while the film is open.
  const [isPremium] = useState(() => controller.usesPremiumControls(title));
  return (
    <main class="standalone-player" data-player-page data-title-bar={!isPremium || undefined}>
      {!isPremium && (
        <DarkColors>
          <PageAppBar title={title} />
        </DarkColors>
      )}
      <div class="standalone-player__film">
        <PlayerFrame controller={controller} />
      </div>
    </main>
  );
}

/** Ends when the page is closed, which disposes of the controller. */
export async function showStandalonePlayer(controller: TarvixController, title: string): Promise<void> {
  // Mounting the page mounts `PlayerFrame`, and its removal is what disposes of the controller.
  await find("navigator").push(() => <StandalonePlayerPage controller={controller} title={title} />);
}
