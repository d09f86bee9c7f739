import { render } from "preact";
import { defaultControlsConfiguration } from "../../src/player/configuration/controls_configuration.ts";
import { defaultPlayerConfiguration } from "../../src/player/configuration/player_configuration.ts";
import type { TarvixTheme } from "../../src/player/configuration/player_enums.ts";
import { TarvixController } from "../../src/player/controller/tarvix_controller.ts";
import { StandalonePlayerPage } from "../../src/player/frame/standalone_player_page.tsx";
import { defaultBuffering } from "../../src/player/sources/buffering.ts";
import { createDataSource } from "../../src/player/sources/data_source.ts";
import { OverlayHost, setInputMode, startArrowKeys } from "../../src/ui_kit/index.ts";
import { Stage } from "./player_page.ts";

export { connect } from "./player_page.ts";

/** A film in the application's own player, on a page of its own. */
export class FramedFilm extends Stage {
  readonly controller: TarvixController;
  readonly events: string[] = [];
  readonly #stopKeys = startArrowKeys();

  constructor(url: string, controlsTheme: TarvixTheme) {
    super();
    const source = createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering });
    this.controller = new TarvixController(
      {
        ...defaultPlayerConfiguration,
        autoPlay: true,
        fit: "contain",
        controlsConfiguration: {
          ...defaultControlsConfiguration,
          showControls: true,
          controlsTheme,
          title: "La bahía",
          optionTitle: "Servidor Delta · 1080p",
          progressGradientColors: ["#ff4081", "#ff8a50"],
        },
      },
      source,
    );
    this.controller.addEventsListener(({ type }) => this.events.push(type));
    if (document.documentElement.dataset.device === "tv") setInputMode("keys");
    render(
      <>
        <StandalonePlayerPage controller={this.controller} title="La bahía" />
        <OverlayHost />
      </>,
      this.place,
    );
  }

  end(): void {
    this.#stopKeys();
    this.clear();
  }
}
