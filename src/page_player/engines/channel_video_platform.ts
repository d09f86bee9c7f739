/*
 * Implements the video platform by sending each command as a message over the player channel, with
 * the textureId that create answered naming the player meant. Events come back over a separate
 * channel per texture and are decoded before the listener gets them. Answers are checked for their
 * type, since they come from outside TypeScript's reach, and an unusable one becomes null, 0,
 * false or "failed", depending on the method.
 */
import { h } from "preact";
import { channelNames, type MethodChannel, platform } from "../../platform/index.ts";
import { videoEventsOf } from "../../shared/channels/player.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { log } from "../../shared/log.ts";
import { dataSourceToMap } from "./engine_source_map.ts";
import { decodeVideoEvent } from "./video_event.ts";
import type { VideoPlatform } from "./video_platform.ts";
import { VideoSurface } from "./video_surface.ts";

/**
 * The largest number of milliseconds that a JavaScript Date can hold; one more gives an invalid
 * date.
 */
const latestTimeMs = 8_640_000_000_000_000;

/**
 * Looks the platform and its channel up on every call, so nothing is fetched when the module
 * loads.
 */
const call: MethodChannel<typeof channelNames.player>["invoke"] = (method, ...args) =>
  platform()
    .channel(channelNames.player)
    .invoke(method, ...args);

/** The platform's own players, reached over the player channel. */
export class ChannelVideoPlatform implements VideoPlatform {
  init = () => call("init");

  async create(buffering: Parameters<VideoPlatform["create"]>[0]): Promise<number | null> {
    const answer = await call("create", { ...buffering });
    // Null tells the caller that no player was made. A rejected call is not caught here and
    // reaches the caller as an error.
    return isJsonObject(answer) && typeof answer.textureId === "number" ? answer.textureId : null;
  }

  setDataSource: VideoPlatform["setDataSource"] = (textureId, source) =>
    call("setDataSource", { textureId, dataSource: dataSourceToMap(source) });

  videoEventsFor: VideoPlatform["videoEventsFor"] = (textureId, listener) =>
    platform()
      .events(videoEventsOf(textureId))
      .listen({
        data(item) {
          // An item that can't be decoded goes to the listener as an error instead of being thrown
          // into the channel. An exception from listener.event itself takes the same way.
          try {
            listener.event(decodeVideoEvent(item));
          } catch (error) {
            listener.error(error);
          }
        },
        error: listener.error,
      });

  setLooping: VideoPlatform["setLooping"] = (textureId, looping) => call("setLooping", { textureId, looping });
  play: VideoPlatform["play"] = (textureId) => call("play", { textureId });
  pause: VideoPlatform["pause"] = (textureId) => call("pause", { textureId });
  setVolume: VideoPlatform["setVolume"] = (textureId, volume) => call("setVolume", { textureId, volume });
  setSpeed: VideoPlatform["setSpeed"] = (textureId, speed) => call("setSpeed", { textureId, speed });
  /**
   * Fractions are cut off, so 1500.7 is sent as 1500.
   */
  seekTo: VideoPlatform["seekTo"] = (textureId, position) =>
    call("seekTo", { textureId, location: Math.trunc(position) });

  async getPosition(textureId: number): Promise<number> {
    const position = await call("position", { textureId });
    // Any answer that isn't a number counts as the beginning, so 0 doesn't prove that the film
    // stands there.
    return typeof position === "number" ? position : 0;
  }

  async getAbsolutePosition(textureId: number): Promise<Date | null> {
    try {
      const time = await call("absolutePosition", { textureId });
      // Zero, negative and too large times become null, so a caller never receives an invalid
      // Date.
      return typeof time === "number" && time > 0 && time <= latestTimeMs ? new Date(time) : null;
    } catch (error) {
      // Unlike getPosition, a failed call is logged and answered with null, the same as a time
      // that isn't known.
      log(`getAbsolutePosition error: ${error}`);
      return null;
    }
  }

  setTrackParameters: VideoPlatform["setTrackParameters"] = (textureId, { width, height, bitrate }) =>
    call("setTrackParameters", { textureId, width, height, bitrate });
  setAudioTrack: VideoPlatform["setAudioTrack"] = (textureId, name, index) =>
    call("setAudioTrack", { textureId, name, index });
  setSubtitleTrack: VideoPlatform["setSubtitleTrack"] = (textureId, name, index) =>
    call("setSubtitleTrack", { textureId, name, index });
  setSubtitleDelay: VideoPlatform["setSubtitleDelay"] = (textureId, delay) =>
    call("setSubtitleDelay", { textureId, delay: Math.trunc(delay) });

  getAudioTracks = (textureId: number) => call("getAudioTracks", { textureId });
  getSubtitleTracks = (textureId: number) => call("getSubtitleTracks", { textureId });

  /**
   * Only a literal true counts; a missing or odd answer means unsupported.
   */
  isPictureInPictureSupported = async (textureId: number) =>
    (await call("isPictureInPictureSupported", { textureId })) === true;
  enablePictureInPicture: VideoPlatform["enablePictureInPicture"] = (textureId) =>
    call("enablePictureInPicture", { textureId, top: 0, left: 0, width: 0, height: 0 });
  enableCast: VideoPlatform["enableCast"] = (textureId) => call("enableCast", { textureId });
  disableCast: VideoPlatform["disableCast"] = (textureId) => call("disableCast", { textureId });

  async retrySource(textureId: number): Promise<boolean> {
    // The answer itself is ignored: true means that the call went through, and a failure rejects
    // instead.
    await call("retrySource", { textureId });
    return true;
  }

  async renewDataSource(textureId: number, url: string, headers: ReadonlyMap<string, string>): Promise<string> {
    // The map of headers is turned into a plain object for the message. An answer that isn't a
    // string is reported as "failed", while a rejected call stays a rejection.
    const outcome = await call("renewDataSource", { textureId, url, headers: Object.fromEntries(headers) });
    return typeof outcome === "string" ? outcome : "failed";
  }

  dispose: VideoPlatform["dispose"] = (textureId) => call("dispose", { textureId });

  /**
   * The key makes a different texture mount a new surface instead of reusing the one of the
   * previous player.
   */
  buildView: VideoPlatform["buildView"] = (textureId) => h(VideoSurface, { textureId, key: textureId });
}
