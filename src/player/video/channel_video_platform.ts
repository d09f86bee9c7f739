/*
 * Turns the calls of `VideoPlatform` into messages on the player channel. Each message carries the
 * `textureId` that `create` answered, so `create` has to give a number before the rest can address
 * a player. Where a plain answer matters it is checked here and replaced by a fallback when it has
 * another type. Events come the other way, over a channel of their own for each texture, and are
 * decoded before the listener gets them.
 */
import { h } from "preact";
import { channelNames, platform } from "../../platform/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { log } from "../../shared/log.ts";
import { dataSourceToMap } from "./engine_source_map.ts";
import { decodeVideoEvent } from "./video_event.ts";
import type { AudioTrackMap, SubtitleTrackMap, VideoPlatform } from "./video_platform.ts";
import { VideoSurface } from "./video_surface.ts";

/**
 * The largest time a `Date` can hold; one millisecond more would give an Invalid Date.
 */
const latestTimeMs = 8_640_000_000_000_000;

/**
 * The platform is looked up at each call, so nothing is asked of it while this module loads.
 */
const call = (method: string, args: unknown = null) => platform().channel(channelNames.player).invoke(method, args);
/**
 * Drops the answer but still waits for it, so a failed call rejects the caller's promise.
 */
const command = async (method: string, args: unknown) => void (await call(method, args));

/** The platform's own players, reached over the player channel. */
export class ChannelVideoPlatform implements VideoPlatform {
  init = () => command("init", null);

  async create(buffering: Parameters<VideoPlatform["create"]>[0]): Promise<number | null> {
    const answer = await call("create", { ...buffering });
    // Tests the type and not the truth of the id, so a texture 0 counts as created. Null means an
    // answer without a numeric id; a failed call rejects instead.
    return isJsonObject(answer) && typeof answer.textureId === "number" ? answer.textureId : null;
  }

  setDataSource: VideoPlatform["setDataSource"] = (textureId, source) =>
    command("setDataSource", { textureId, dataSource: dataSourceToMap(source) });

  videoEventsFor: VideoPlatform["videoEventsFor"] = (textureId, listener) =>
    platform()
      .events(`${channelNames.player}/videoEvents${textureId}`)
      .listen({
        data(item) {
          try {
            // An event that can't be decoded goes to `listener.error`, and so does whatever
            // `listener.event` itself throws; the subscription isn't ended here.
            listener.event(decodeVideoEvent(item));
          } catch (error) {
            listener.error(error);
          }
        },
        error: listener.error,
      });

  setLooping: VideoPlatform["setLooping"] = (textureId, looping) => command("setLooping", { textureId, looping });
  play: VideoPlatform["play"] = (textureId) => command("play", { textureId });
  pause: VideoPlatform["pause"] = (textureId) => command("pause", { textureId });
  setVolume: VideoPlatform["setVolume"] = (textureId, volume) => command("setVolume", { textureId, volume });
  setSpeed: VideoPlatform["setSpeed"] = (textureId, speed) => command("setSpeed", { textureId, speed });
  /**
   * Sends whole numbers only: 1500.9 goes out as 1500.
   */
  seekTo: VideoPlatform["seekTo"] = (textureId, position) =>
    command("seekTo", { textureId, location: Math.trunc(position) });

  async getPosition(textureId: number): Promise<number> {
    const position = await call("position", { textureId });
    // 0 also stands for an answer that is no number, so it doesn't prove that the film is at its
    // start.
    return typeof position === "number" ? position : 0;
  }

  async getAbsolutePosition(textureId: number): Promise<Date | null> {
    try {
      const time = await call("absolutePosition", { textureId });
      // Null for zero, negative, NaN or too late times, so a caller never gets an Invalid Date. A
      // failed call ends as null too, unlike in `getPosition`, which rejects.
      return typeof time === "number" && time > 0 && time <= latestTimeMs ? new Date(time) : null;
    } catch (error) {
      log(`getAbsolutePosition error: ${error}`);
      return null;
    }
  }

  setTrackParameters: VideoPlatform["setTrackParameters"] = (textureId, { width, height, bitrate }) =>
    command("setTrackParameters", { textureId, width, height, bitrate });
  setAudioTrack: VideoPlatform["setAudioTrack"] = (textureId, name, index) =>
    command("setAudioTrack", { textureId, name, index });
  setSubtitleTrack: VideoPlatform["setSubtitleTrack"] = (textureId, name, index) =>
    command("setSubtitleTrack", { textureId, name, index });
  /**
   * Cuts towards zero, also for a negative delay: -250.7 becomes -250.
   */
  setSubtitleDelay: VideoPlatform["setSubtitleDelay"] = (textureId, delay) =>
    command("setSubtitleDelay", { textureId, delay: Math.trunc(delay) });

  getAudioTracks = async (textureId: number) =>
    (await call("getAudioTracks", { textureId })) as readonly AudioTrackMap[] | null;
  getSubtitleTracks = async (textureId: number) =>
    (await call("getSubtitleTracks", { textureId })) as readonly SubtitleTrackMap[] | null;

  /**
   * Only a literal true counts; null or any other answer means no.
   */
  isPictureInPictureSupported = async (textureId: number) =>
    (await call("isPictureInPictureSupported", { textureId })) === true;
  enablePictureInPicture: VideoPlatform["enablePictureInPicture"] = (textureId) =>
    command("enablePictureInPicture", { textureId, top: 0, left: 0, width: 0, height: 0 });
  enableCast: VideoPlatform["enableCast"] = (textureId) => command("enableCast", { textureId });
  disableCast: VideoPlatform["disableCast"] = (textureId) => command("disableCast", { textureId });

  async retrySource(textureId: number): Promise<boolean> {
    await call("retrySource", { textureId });
    return true;
  }

  async renewDataSource(textureId: number, url: string, headers: ReadonlyMap<string, string>): Promise<string> {
    const outcome = await call("renewDataSource", { textureId, url, headers: Object.fromEntries(headers) });
    // Any answer but a string reads as "failed", while a call that fails rejects.
    return typeof outcome === "string" ? outcome : "failed";
  }

  dispose: VideoPlatform["dispose"] = (textureId) => command("dispose", { textureId });

  /**
   * The key makes Preact mount a new surface for another texture instead of reusing the old one.
   */
  buildView: VideoPlatform["buildView"] = (textureId) => h(VideoSurface, { textureId, key: textureId });
}
