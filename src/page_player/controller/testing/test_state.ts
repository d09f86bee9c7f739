/*
 * Puts a source and an engine player straight into a `ControllerState`, without a
 * `TarvixController` and without the steps of opening. Functions that take a state can so be
 * tested alone: what they ask of the engine lands in `told`, what they post lands in `events`.
 */
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { AudioTrackMap, SubtitleTrackMap } from "../../../shared/channels/player.ts";
import { defaultPlayerConfiguration } from "../../configuration/player_configuration.ts";
import { VideoController } from "../../engines/video_controller.ts";
import type { VideoPlatform } from "../../engines/video_platform.ts";
import { ControllerState } from "../state/controller_state.ts";

/** The state of a player with an open film, over an engine that has the given tracks and notes what it is told. */
export function createTestState(url: string, more: Partial<TarvixDataSource> = {}) {
  const told: string[] = [];
  const events: string[] = [];
  // Read anew at each question, so a test can fill these lists after the state has been made.
  const engine = {
    audioTracks: [] as Partial<AudioTrackMap>[],
    subtitleTracks: [] as Partial<SubtitleTrackMap>[],
  };
  const nothing = async () => {};
  // Holds just the methods that these tests need. The cast below hides the gaps from the compiler,
  // so a call to another method fails with a TypeError.
  const platform: Partial<VideoPlatform> = {
    create: async () => 1,
    setLooping: nothing,
    setVolume: nothing,
    videoEventsFor: () => () => {},
    getAudioTracks: async () => engine.audioTracks as AudioTrackMap[],
    getSubtitleTracks: async () => engine.subtitleTracks as SubtitleTrackMap[],
    // Notes "sound 1 English" for index 1 and name "English"; a quality is noted as "quality 360
    // 800000", height before bitrate.
    setAudioTrack: async (_, name, index) => void told.push(`sound ${index} ${name}`),
    setSubtitleTrack: async (_, _name, index) => void told.push(`subtitle ${index}`),
    setTrackParameters: async (_, { height, bitrate }) => void told.push(`quality ${height} ${bitrate}`),
  };
  const state = new ControllerState(
    { ...defaultPlayerConfiguration, restoreAudio: true, restoreSubtitle: true, restoreProgress: true },
    "media3",
  );
  const source = createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering, ...more });
  state.dataSource.value = source;
  state.videoController.value = new VideoController(defaultBuffering, platform as VideoPlatform);
  // Added last, so the list begins with what the tested function posts.
  state.addEventsListener(({ type }) => events.push(type));
  return { state, source, engine, told, events };
}
