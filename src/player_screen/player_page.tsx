/*
 * Shows the page behind the title's playback, and chooses what to draw from the signals of one
 * `PlayerPageController`. While it is covered or closing the page is empty; with a controller it
 * shows the player; otherwise it shows a failure with its buttons, or the progress of the search.
 * Each signal read while drawing makes the page draw again when it changes.
 */
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../navigation/page_stack.tsx";
import { defaultControlsConfiguration } from "../player/configuration/controls_configuration.ts";
import { TarvixControllerProvider } from "../player/controller/views/controller_provider.tsx";
import { TarvixPlayer } from "../player/controller/views/tarvix_player.tsx";
import { BackIcon, ErrorIcon, PillButton, ProgressRing, pick, RefreshIcon } from "../ui_kit/index.ts";
import type { PlayerPageViews } from "./page_views.ts";
import { isFailed } from "./playback/playback_status.ts";
import { PlayerPageController } from "./player_page_controller.ts";
import "./player_page.css";

/**
 * Views that add nothing: the questions are answered with null or false, and the controls stay at
 * their defaults.
 */
const noViews = (): PlayerPageViews => ({
  errorView: () => null,
  overlay: null,
  controlsFor: () => defaultControlsConfiguration,
  showEpisodes: async () => {},
  chooseTorrentFile: async () => null,
  closeTopmost: () => false,
});

/** Hands a title to the native player, and waits behind it. */
export function PlayerPage() {
  const page = usePage();
  // The initializer runs only for the first drawing, so the page keeps one controller until it is
  // taken away, when the effect below disposes of it.
  const [playback] = useState(() => new PlayerPageController(page, noViews));
  useEffect(() => () => playback.dispose(), [playback]);
  const controller = playback.controller.value;
  // Comes before the look at the controller, so that a page that is closing no longer draws the
  // player even if the controller is still there.
  if (playback.isCovered.value || playback.isClosing.value) return <main class="player-page" />;
  if (controller) {
    return (
      <main class="player-page">
        <TarvixControllerProvider value={controller}>
          <TarvixPlayer />
        </TarvixControllerProvider>
      </main>
    );
  }
  // Without a player on the page, both failed phases share one view, and the other phases show the
  // ring with the status lines.
  return (
    <main class="player-page">
      {isFailed(playback.status.value) ? (
        <>
          <ErrorIcon size={44} aria-hidden="true" />
          <h1>{pick("No se puede reproducir el video", "Video can't be played")}</h1>
          <p>{playback.errorDetail.value}</p>
          <div class="player-page__buttons">
            <PillButton
              icon={RefreshIcon}
              label={pick("Reintentar", "Retry")}
              onTap={() => void playback.retryAllSources()}
            />
            <PillButton icon={BackIcon} label={pick("Volver", "Back")} onTap={() => void playback.requestClose()} />
          </div>
        </>
      ) : (
        <>
          <ProgressRing size={56} />
          <p>{playback.statusLine.value}</p>
          <p>{playback.statusProgressText.value}</p>
        </>
      )}
    </main>
  );
}
