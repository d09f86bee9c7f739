/*
 * Holds what outlasts a single film: the controller, the listeners, the wish to play and the
 * sound, speed and subtitle settings. Playbacks send their events through tell() and fail(), and
 * wait in hasView() until the controller is attached. Settings are remembered here because
 * restoreSettings() has to send them again for a newly opened film.
 */
import type { TarvixNetworkBufferingConfiguration } from "../../../player_kit/sources/buffering.ts";
import { errorText, log } from "../../../shared/log.ts";
import { ExplainedError } from "../../../ui_kit/index.ts";
import type { VideoEvent } from "../video_event.ts";
import type { VideoEventListener } from "../video_platform.ts";
import { OnlyTrackCheck } from "./tracks/only_track_check.ts";
import type { VlcController } from "./vlc_controller.ts";

const viewTries = 60;
const viewPauseMs = 50;

/** One player of the engine, with all that holds for every film in it. */
export class VlcSession {
  readonly controller: VlcController;
  readonly buffering: TarvixNetworkBufferingConfiguration;
  readonly onlyTrackCheck = new OnlyTrackCheck();
  /** What the application asked for last. */
  wantsPlaying = false;
  readonly #listeners = new Set<VideoEventListener>();
  #isDisposed = false;
  #volumePercent = 100;
  #speed = 1;
  #subtitleDelayMs = 0;

  constructor(controller: VlcController, buffering: TarvixNetworkBufferingConfiguration) {
    this.controller = controller;
    this.buffering = buffering;
  }

  listen(listener: VideoEventListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  tell(event: VideoEvent): void {
    // The copy fixes who hears this event, even if a listener adds or removes others while it is
    // being told.
    for (const listener of [...this.#listeners]) listener.event(event);
  }

  fail(message: string): void {
    for (const listener of [...this.#listeners]) listener.error(new ExplainedError(message));
  }

  /** Waits for the view, but not for ever. */
  async hasView(): Promise<boolean> {
    // 60 tries of 50 ms make about three seconds. Disposal ends the wait early with false.
    for (let tries = 0; tries < viewTries && !this.#isDisposed; tries++) {
      if (this.controller.isAttached) return true;
      await new Promise((resolve) => setTimeout(resolve, viewPauseMs));
    }
    return false;
  }

  /** 0 to 1. */
  async setVolume(volume: number): Promise<void> {
    // Remembered even without a view, so that restoreSettings() can send it later. 0.456 becomes
    // 46, and 1.7 becomes 100.
    this.#volumePercent = Math.round(Math.min(1, Math.max(0, volume)) * 100);
    if (this.controller.isAttached) await this.controller.setVolume(this.#volumePercent);
  }

  async setSpeed(speed: number): Promise<void> {
    if (this.controller.isAttached) await this.controller.setPlaybackSpeed(speed);
    // Stored after the controller has taken it, so a speed that it rejects is not sent again with
    // the next film.
    this.#speed = speed;
  }

  async setSubtitleDelay(delayMs: number): Promise<void> {
    this.#subtitleDelayMs = delayMs;
    if (this.controller.isAttached) await this.controller.setSubtitleDelay(delayMs);
  }

  /** A film that was opened anew has none of them. Never fails. */
  async restoreSettings(): Promise<void> {
    const { controller } = this;
    if (!controller.isAttached) return;
    try {
      await controller.setVolume(this.#volumePercent);
      // Speed 1 is left out, whereas volume and subtitle delay are sent even at their defaults.
      if (this.#speed !== 1) await controller.setPlaybackSpeed(this.#speed);
      await controller.setSubtitleDelay(this.#subtitleDelayMs);
    } catch (error) {
      log(`Unable to restore VLC playback settings: ${errorText(error)}`);
    }
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true;
    // Cleared before the controller is disposed of, so nothing that happens during disposal
    // reaches a listener.
    this.#listeners.clear();
    await this.controller.dispose();
  }
}
