/*
 * Keeps a table from player id to a session and its current playback, and turns the platform's
 * calls into calls on one of the two. The session is made in `create` and stays until `dispose`,
 * while a playback belongs to one source and is replaced by each `setDataSource`. Listening,
 * volume, speed and subtitle delay go to the session, so they work before there is a source.
 * Position, seeking and tracks go to the playback and do nothing, or answer 0 or an empty list,
 * until one exists.
 */
import { h } from "preact";
import { isBitmapSubtitle } from "../../../player_kit/tracks/embedded_subtitles.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { VideoFit } from "../../configuration/player_configuration.ts";
import type { VideoPlatform } from "../video_platform.ts";
import { currentDisplay } from "./display.ts";
import { engineOptions } from "./engine_options.ts";
import { VlcController } from "./vlc_controller.ts";
import { VlcPlayback } from "./vlc_playback.ts";
import { VlcPlayer } from "./vlc_player.ts";
import { VlcSession } from "./vlc_session.ts";

/**
 * `playback` is null between `create` and the first `setDataSource`, which is why the methods
 * below reach it with `?.`.
 */
type Player = { readonly session: VlcSession; playback: VlcPlayback | null };

/** Ids are never used again, not even by another platform. */
let lastId = 0;

/** The second engine. It draws the subtitles inside a film itself, in the look that it was made with. */
export class VlcVideoPlatform implements VideoPlatform {
  readonly #subtitleFontSize: number;
  readonly #subtitleFontColor: number;
  readonly #players = new Map<number, Player>();

  /** `subtitleFontColor`: an ARGB number. */
  constructor(subtitleFontSize: number, subtitleFontColor: number) {
    this.#subtitleFontSize = subtitleFontSize;
    this.#subtitleFontColor = subtitleFontColor;
  }

  async init(): Promise<void> {}

  create: VideoPlatform["create"] = async (buffering) => {
    const options = engineOptions(this.#subtitleFontSize, this.#subtitleFontColor, currentDisplay());
    const id = ++lastId;
    this.#players.set(id, { session: new VlcSession(new VlcController(options), buffering), playback: null });
    return id;
  };

  /**
   * Ends the old playback first, then stores the new one before anything is awaited, so that a
   * `play`, `pause` or second `setDataSource` that arrives meanwhile already meets the new one.
   */
  setDataSource: VideoPlatform["setDataSource"] = async (id, source) => {
    const player = this.#player(id);
    const { session } = player;
    player.playback?.end();
    // A wish to play that was meant for the former source doesn't carry over; the new one waits
    // for its own `play`.
    session.wantsPlaying = false;
    const playback = new VlcPlayback(session, source, currentDisplay());
    player.playback = playback;
    // A stop that fails is ignored, since the new source has to be opened in either case.
    if (session.controller.isAttached) await session.controller.stop().catch(() => {});
    // While the stop was awaited, another source or a `dispose` may have come; a playback whose
    // signal is aborted by then isn't opened.
    if (!playback.signal.aborted) await playback.open();
  };

  videoEventsFor: VideoPlatform["videoEventsFor"] = (id, listener) => this.#player(id).session.listen(listener);

  /** Nothing is ever played in a loop. */
  async setLooping(): Promise<void> {}

  /**
   * The wish is noted before the wait, because `markFullscreenTransition` reads it. Without a
   * playback just the wish remains, and the next `setDataSource` clears it.
   */
  play: VideoPlatform["play"] = async (id) => {
    const { session, playback } = this.#player(id);
    session.wantsPlaying = true;
    await playback?.play();
  };

  pause: VideoPlatform["pause"] = async (id) => {
    const { session, playback } = this.#player(id);
    session.wantsPlaying = false;
    await playback?.pause();
  };

  setVolume: VideoPlatform["setVolume"] = async (id, volume) => this.#player(id).session.setVolume(volume);
  setSpeed: VideoPlatform["setSpeed"] = async (id, speed) => this.#player(id).session.setSpeed(speed);
  setSubtitleDelay: VideoPlatform["setSubtitleDelay"] = async (id, delay) =>
    this.#player(id).session.setSubtitleDelay(delay);

  seekTo: VideoPlatform["seekTo"] = async (id, position) => this.#player(id).playback?.seekTo(position);
  getPosition: VideoPlatform["getPosition"] = async (id) => this.#player(id).playback?.position ?? 0;
  getAbsolutePosition = async () => null;

  setTrackParameters: VideoPlatform["setTrackParameters"] = async (id, limits) =>
    this.#player(id).playback?.video.request(limits);
  setAudioTrack: VideoPlatform["setAudioTrack"] = async (id, name, index) =>
    this.#player(id).playback?.audio.select(name, index);
  setSubtitleTrack: VideoPlatform["setSubtitleTrack"] = async (id, name, index) =>
    this.#player(id).playback?.subtitles.select(name, index);

  getAudioTracks: VideoPlatform["getAudioTracks"] = async (id) => {
    const tracks = (await this.#player(id).playback?.audio.list()) ?? [];
    // The inner `id` is the track's and hides the player's. It becomes the index here, whereas
    // subtitle tracks are numbered by their place in the list: the second one gets 1. "und" is the
    // standard code for an undetermined language.
    return tracks.map(({ id, name, language }) => ({ index: id, label: name, language: language ?? "und" }));
  };

  getSubtitleTracks: VideoPlatform["getSubtitleTracks"] = async (id) => {
    const tracks = (await this.#player(id).playback?.subtitles.list()) ?? [];
    return tracks.map(({ name, language }, index) => {
      // The list gives no codec, so the track's name alone decides whether it counts as pictures.
      const bitmap = isBitmapSubtitle(name, null);
      return { index, label: name, language: language ?? "und", codec: null, mimeType: null, bitmap, forced: false };
    });
  };

  isPictureInPictureSupported = async () => false;
  async enablePictureInPicture(): Promise<void> {}
  async enableCast(): Promise<void> {}
  async disableCast(): Promise<void> {}
  retrySource = async () => false;
  renewDataSource = async () => "unsupported";

  /**
   * Looks the player up without `#player`, so an unknown id or a second call passes quietly. The
   * entry goes before the wait, and calls that come during it no longer find the player.
   */
  dispose: VideoPlatform["dispose"] = async (id) => {
    const player = this.#players.get(id);
    this.#players.delete(id);
    player?.playback?.end();
    await player?.session.dispose();
  };

  buildView: VideoPlatform["buildView"] = (id) => {
    const controller = this.controllerFor(id);
    // The id as key makes Preact build a new view for another player instead of reusing the old
    // one. For an unknown id the answer is null.
    return controller && h(VlcPlayer, { controller, key: id });
  };

  /** For a change to full screen or back, in which the view moves. */
  markFullscreenTransition(): void {
    const [player, ...others] = this.#players.values();
    // Applies to a single player that wants to play; with two or more in the table none is told.
    if (player?.session.wantsPlaying && others.length === 0) player.playback?.expectSurfaceChange();
  }

  controllerFor(id: number): VlcController | null {
    return this.#players.get(id)?.session.controller ?? null;
  }

  /** Never fails. */
  async applyVideoFit(id: number, fit: VideoFit): Promise<void> {
    try {
      const { session } = this.#player(id);
      // Without a view there is nothing to fit and the call ends quietly. "none" is passed on as
      // "fill"; other values go through unchanged.
      if (await session.hasView()) await session.controller.setFit(fit === "none" ? "fill" : fit);
    } catch (error) {
      log(`Unable to apply the VLC video fit: ${errorText(error)}`);
    }
  }

  /**
   * In the async methods this error becomes a rejected promise, but `videoEventsFor` isn't async
   * and throws it straight at its caller.
   */
  #player(id: number): Player {
    const player = this.#players.get(id);
    if (!player) throw new Error(`Unknown VLC player id: ${id}`);
    return player;
  }
}
