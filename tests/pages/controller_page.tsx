/*
 * Plays a film through the controller and the view that draws it, on the stage from
 * player_page.ts. The constructor builds the source, draws the player and gathers the types of
 * events; heard and begun poll that list, and chooseTracks asks the engine for its tracks and
 * hands the choice to the controller. Let connect finish first, as it sets the platform, and begun
 * before chooseTracks, which takes the video controller to be there.
 */
import { render } from "preact";
import { defaultPlayerConfiguration } from "../../src/page_player/configuration/player_configuration.ts";
import { TarvixController } from "../../src/page_player/controller/tarvix_controller.ts";
import { TarvixControllerProvider } from "../../src/page_player/frame/picture/controller_provider.tsx";
import { TarvixPlayer } from "../../src/page_player/frame/picture/tarvix_player.tsx";
import { defaultBuffering } from "../../src/player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../src/player_kit/sources/data_source.ts";
import { audioTracksFromMaps } from "../../src/player_kit/tracks/audio_matching.ts";
import {
  parseEmbeddedSubtitleTracks,
  sourceFromEmbeddedTrack,
} from "../../src/player_kit/tracks/embedded_subtitles.ts";
import { Stage } from "./player_page.ts";

export { connect } from "./player_page.ts";

const remembers = { restoreProgress: true, restoreAudio: true, restoreSubtitle: true };

/** A film in a player as the application shows it. */
export class Watching extends Stage {
  readonly controller: TarvixController;
  readonly events: string[] = [];

  constructor(url: string, more: Partial<TarvixDataSource> = {}) {
    super();
    // The fields of more come last, so a caller can replace even the type or the address.
    const source = createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering, ...more });
    const configuration = { ...defaultPlayerConfiguration, ...remembers, autoPlay: true, fit: "contain" as const };
    this.controller = new TarvixController(configuration, source);
    this.controller.addEventsListener(({ type }) => this.events.push(type));
    render(
      <TarvixControllerProvider value={this.controller}>
        <TarvixPlayer />
      </TarvixControllerProvider>,
      this.place,
    );
  }

  /**
   * Looks at the gathered list, so an event from before the call counts too. One that never comes
   * leaves this waiting for good.
   */
  async heard(event: string): Promise<void> {
    while (!this.events.includes(event)) await new Promise((resolve) => setTimeout(resolve, 50));
  }

  /** When the picture is there. */
  async begun(): Promise<void> {
    await this.heard("play");
    // The getter hides that there may be no element yet; countFrames would throw without one.
    while (!this.video) await new Promise((resolve) => setTimeout(resolve, 20));
    this.countFrames();
  }

  /** The sound and the subtitle in this place among those inside the film. */
  async chooseTracks(place: number): Promise<void> {
    const { controller } = this;
    // The same place indexes both lists, so place 1 needs a film with two sounds and two
    // subtitles.
    const player = controller.state.videoController.value!;
    const sounds = await player.ask((platform, textureId) => platform.getAudioTracks(textureId));
    await controller.selectAudioTrack(audioTracksFromMaps(sounds!)[place]!);
    const subtitles = await player.ask((platform, textureId) => platform.getSubtitleTracks(textureId));
    const subtitle = parseEmbeddedSubtitleTracks(subtitles!)[place]!;
    await controller.chooseSubtitle(sourceFromEmbeddedTrack(subtitle));
  }

  end(): void {
    this.controller.dispose();
    this.clear();
  }
}
