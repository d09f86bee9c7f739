import type { LocalChannels } from "../../platform/host_client/index.ts";
import type { MediaVolume } from "../../platform/media_volume.ts";
import type { VideoSurfaces } from "../../platform/video_surfaces.ts";
import { channelNames } from "../../shared/channel_names.ts";
import { type MethodHandler, PlatformError } from "../../shared/host_protocol/index.ts";
import type { MediaServiceClient } from "../media_engine/media_service_client.ts";
import { ChannelPlayer } from "./channel_player.ts";
import type { DataSourceMap } from "./medium_of_source.ts";

export type PlayerChannelOptions = { channels: LocalChannels; service: MediaServiceClient; volume: MediaVolume };

/** Answers the playback calls of the player channel, each player with a video element of its own. */
export function addPlayerChannel({ channels, service, volume }: PlayerChannelOptions): VideoSurfaces {
  const players = new Map<number, { player: ChannelPlayer; stopEvents: () => void }>();
  let lastId = 0;
  let waitingRoom: HTMLElement | null = null;

  /** An element outside the document, or hidden in it, would stop. */
  const park = (video: HTMLVideoElement) => {
    if (!waitingRoom) {
      waitingRoom = document.createElement("div");
      waitingRoom.inert = true;
      waitingRoom.style.cssText = "position: fixed; width: 1px; height: 1px; overflow: hidden; opacity: 0";
      document.body.append(waitingRoom);
    }
    waitingRoom.append(video);
  };

  const withPlayer =
    <A>(action: (player: ChannelPlayer, args: A) => unknown) =>
    (args: A & { textureId: number }) => {
      const entry = players.get(args.textureId);
      if (!entry) throw new PlatformError("unknown_texture", `There is no player ${args.textureId}`);
      return action(entry.player, args);
    };

  const handlers = {
    init: () => null,
    create({ maxBufferMs }: { maxBufferMs: number }) {
      const textureId = ++lastId;
      const player = new ChannelPlayer({ service, volume, bufferMs: maxBufferMs });
      const stopEvents = channels.addPageEvents(`${channelNames.player}/videoEvents${textureId}`, player.events.listen);
      players.set(textureId, { player, stopEvents });
      park(player.video);
      return { textureId };
    },
    setDataSource: withPlayer<{ dataSource: DataSourceMap }>((player, { dataSource }) =>
      player.setDataSource(dataSource),
    ),
    play: withPlayer((player) => player.play()),
    pause: withPlayer((player) => player.pause()),
    // Nothing is ever played in a loop
    setLooping: withPlayer(() => null),
    setVolume: withPlayer<{ volume: number }>((player, { volume }) => player.setVolume(volume)),
    setSpeed: withPlayer<{ speed: number }>((player, { speed }) => player.setSpeed(speed)),
    seekTo: withPlayer<{ location: number }>((player, { location }) => player.seek(location)),
    position: withPlayer((player) => player.positionMs),
    absolutePosition: withPlayer((player) => player.wallClockMs),
    setTrackParameters: withPlayer<{ width: number | null; height: number | null; bitrate: number | null }>(
      (player, { width, height, bitrate }) => player.limitQuality(width, height, bitrate),
    ),
    getAudioTracks: withPlayer((player) => player.audioTracks()),
    getSubtitleTracks: withPlayer((player) => player.subtitleTracks()),
    setAudioTrack: withPlayer<{ name: string | null; index: number | null }>((player, track) =>
      player.setAudioTrack(track),
    ),
    setSubtitleTrack: withPlayer<{ name: string | null; index: number }>((player, track) =>
      player.setSubtitleTrack(track),
    ),
    setSubtitleDelay: withPlayer<{ delay: number }>((player, { delay }) => player.setSubtitleDelay(delay)),
    isPictureInPictureSupported: withPlayer((player) => player.canShowInPicture()),
    enablePictureInPicture: withPlayer((player) => player.showInPicture()),
    // Casting has a channel of its own
    enableCast: withPlayer(() => null),
    disableCast: withPlayer(() => null),
    retrySource: withPlayer((player) => player.retry()),
    renewDataSource: withPlayer<{ url: string; headers: Record<string, string> | null }>((player, { url, headers }) =>
      player.renew(url, headers ?? {}),
    ),
    async dispose({ textureId }: { textureId: number }) {
      const entry = players.get(textureId);
      if (!players.delete(textureId)) return;
      entry!.stopEvents();
      await entry!.player.dispose();
    },
  } satisfies Record<string, MethodHandler>;
  channels.addPageChannel(channelNames.player, handlers);

  return {
    show(textureId, place) {
      const video = players.get(textureId)?.player.video;
      if (!video) return false;
      place.append(video);
      return () => {
        if (video.parentNode === place) park(video);
      };
    },
  };
}
