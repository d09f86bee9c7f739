/*
 * Shows a film in the standalone player, lying over a root page. The constructor makes the
 * controller, opens the root route and then the player, and only after that draws the page stack
 * and the host for overlays into the stage. events gathers the types of what the controller tells.
 * connect must have finished before, since a field already asks platform() for its history.
 */
import { render } from "preact";
import { listenToBackKeys } from "../../src/app/root/back_keys.ts";
import { Navigator } from "../../src/navigation/navigator.ts";
import { PageStack } from "../../src/navigation/page_stack.tsx";
import { defaultControlsConfiguration } from "../../src/page_player/configuration/controls_configuration.ts";
import { defaultPlayerConfiguration } from "../../src/page_player/configuration/player_configuration.ts";
import type { TarvixTheme } from "../../src/page_player/configuration/player_enums.ts";
import { TarvixController } from "../../src/page_player/controller/tarvix_controller.ts";
import { showStandalonePlayer } from "../../src/page_player/frame/standalone_player_page.tsx";
import { platform } from "../../src/platform/index.ts";
import { defaultBuffering } from "../../src/player_kit/sources/buffering.ts";
import { createDataSource } from "../../src/player_kit/sources/data_source.ts";
import { put } from "../../src/services/registry.ts";
import { OverlayHost, setInputMode, startArrowKeys } from "../../src/ui_kit/index.ts";
import { Stage } from "./player_page.ts";

export { put } from "../../src/services/registry.ts";
export { connect } from "./player_page.ts";

/** A film in the application's own player, on a page of its own that lies over another one. */
export class FramedFilm extends Stage {
  readonly controller: TarvixController;
  readonly events: string[] = [];
  /**
   * Fields are set after super() and before the rest of the constructor, so the navigator is
   * registered by the time the player is shown.
   */
  readonly navigator = put("navigator", new Navigator(platform().history));
  /**
   * Each call starts to listen at once and answers the function that stops it. Without end, these
   * listeners would still get the keys meant for a later film.
   */
  readonly #stops = [startArrowKeys(), listenToBackKeys()];

  constructor(url: string, controlsTheme: TarvixTheme) {
    super();
    const source = createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering });
    const controlsConfiguration = {
      ...defaultControlsConfiguration,
      showControls: true,
      controlsTheme,
      title: "La bahía",
      optionTitle: "Servidor Delta · 1080p",
      progressGradientColors: ["#ff4081", "#ff8a50"] as const,
    };
    const configuration = { ...defaultPlayerConfiguration, autoPlay: true, fit: "contain" as const };
    this.controller = new TarvixController({ ...configuration, controlsConfiguration }, source);
    this.controller.addEventsListener(({ type }) => this.events.push(type));
    // Only a page marked as a television is switched to keys; elsewhere the input mode stays as it
    // was.
    if (document.documentElement.dataset.device === "tv") setInputMode("keys");
    void this.navigator.toNamed("/");
    showStandalonePlayer(this.controller, "La bahía");
    render(
      <>
        <PageStack routes={[]} unknownPage={() => null} />
        <OverlayHost />
      </>,
      this.place,
    );
  }

  end(): void {
    for (const stop of this.#stops) stop();
    this.clear();
  }
}
