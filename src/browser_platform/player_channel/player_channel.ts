/*
 * Keeps the table of players and answers playback calls by looking up the player under the
 * `textureId` in the arguments. `create` hands out the id, ties the player's events to that id and
 * parks its video element in an unseen corner of the document. `show` moves the element to where
 * it is wanted and gives back a function that parks it again. `dispose` takes the player out of
 * the table, after which the other calls with its id are refused.
 */
import type { LocalChannels } from "../../platform/host_client/index.ts";
import type { MediaVolume } from "../../platform/media_volume.ts";
import type { VideoSurfaces } from "../../platform/video_surfaces.ts";
import type { Handlers } from "../../shared/channels/index.ts";
import { type PlaybackCalls, videoEventsOf } from "../../shared/channels/player.ts";
import { PlatformError } from "../../shared/host_protocol/index.ts";
import type { MediaServiceClient } from "../media_engine/media_service_client.ts";
import type { ChannelPlayer } from "./channel_player.ts";

export type PlayerChannelOptions = {
  addEvents: LocalChannels["addPageEvents"];
  service: MediaServiceClient;
  volume: MediaVolume;
};
export type PlayerChannel = { handlers: Handlers<PlaybackCalls>; videoSurfaces: VideoSurfaces };

/** Answers the playback calls of the player channel, each player with a video element of its own. */
export function createPlayerChannel({ addEvents, service, volume }: PlayerChannelOptions): PlayerChannel {
  const players = new Map<number, { player: ChannelPlayer; stopEvents: () => void }>();
  // The first player gets id 1, and an id isn't used again after its player is disposed.
  let lastId = 0;
  let waitingRoom: HTMLElement | null = null;

  /** An element outside the document, or hidden in it, would stop. */
  const park = (video: HTMLVideoElement) => {
    // Made at the first need and then shared by the parked videos. At 1 px and opacity 0 it is
    // rendered but not seen, and `inert` keeps focus and clicks out of it.
    if (!waitingRoom) {
      waitingRoom = document.createElement("div");
      waitingRoom.inert = true;
      waitingRoom.style.cssText = "position: fixed; width: 1px; height: 1px; overflow: hidden; opacity: 0";
      document.body.append(waitingRoom);
    }
    waitingRoom.append(video);
  };

  // Wraps an action so that it receives the player itself; for an id that was not handed out or is
  // already disposed it throws "unknown_texture" and the action doesn't run.
  const withPlayer =
    <A, R>(action: (player: ChannelPlayer, args: A) => R) =>
    (args: A & { textureId: number }) => {
      const entry = players.get(args.textureId);
      if (!entry) throw new PlatformError("unknown_texture", `There is no player ${args.textureId}`);
      return action(entry.player, args);
    };

  const handlers: Handlers<PlaybackCalls> = {
    init: () => null,
    async create({ maxBufferMs }) {
      // The player's module is loaded at the first `create`; the import at the top brings in only
      // the type.
      const { ChannelPlayer } = await import("./channel_player.ts");
      const textureId = ++lastId;
      const player = new ChannelPlayer({ service, volume, bufferMs: maxBufferMs });
      const stopEvents = addEvents(videoEventsOf(textureId), player.events.listen);
      players.set(textureId, { player, stopEvents });
      park(player.video);
      return { textureId };
    },
    setDataSource: withPlayer((player, { dataSource }) => player.setDataSource(dataSource)),
    play: withPlayer((player) => player.play()),
    pause: withPlayer((player) => player.pause()),
    // Nothing is ever played in a loop
    setLooping: withPlayer(() => null),
    setVolume: withPlayer((player, { volume }) => player.setVolume(volume)),
    setSpeed: withPlayer((player, { speed }) => player.setSpeed(speed)),
    seekTo: withPlayer((player, { location }) => player.seek(location)),
    position: withPlayer((player) => player.positionMs),
    absolutePosition: withPlayer((player) => player.wallClockMs),
    setTrackParameters: withPlayer((player, { width, height, bitrate }) => player.limitQuality(width, height, bitrate)),
    getAudioTracks: withPlayer((player) => player.audioTracks()),
    getSubtitleTracks: withPlayer((player) => player.subtitleTracks()),
    setAudioTrack: withPlayer((player, track) => player.setAudioTrack(track)),
    setSubtitleTrack: withPlayer((player, track) => player.setSubtitleTrack(track)),
    setSubtitleDelay: withPlayer((player, { delay }) => player.setSubtitleDelay(delay)),
    isPictureInPictureSupported: withPlayer((player) => player.canShowInPicture()),
    enablePictureInPicture: withPlayer((player) => player.showInPicture()),
    // Casting has a channel of its own
    enableCast: withPlayer(() => null),
    disableCast: withPlayer(() => null),
    retrySource: withPlayer((player) => player.retry()),
    renewDataSource: withPlayer((player, { url, headers }) => player.renew(url, headers ?? {})),
    async dispose({ textureId }) {
      const entry = players.get(textureId);
      // Deleted before anything is awaited, so a second call returns here while the first is still
      // disposing. Once `delete` has returned true, `entry` is surely set.
      if (!players.delete(textureId)) return;
      entry!.stopEvents();
      await entry!.player.dispose();
    },
  };

  const videoSurfaces: VideoSurfaces = {
    show(textureId, place) {
      const video = players.get(textureId)?.player.video;
      if (!video) return false;
      place.append(video);
      return () => {
        // If the video has meanwhile been shown elsewhere, its parent is another element and a
        // late call must not pull it away from there. A video that disposal has removed has no
        // parent and isn't parked again either.
        if (video.parentNode === place) park(video);
      };
    },
  };
  return { handlers, videoSurfaces };
}
