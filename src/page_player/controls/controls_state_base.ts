/*
 * Holds what a set of controls knows about one controller and turns presses into calls on that
 * controller. Its computed values follow the controller's displayValue signal, while the commands
 * read a snapshot of it with peek and mostly show or hide the bars on the way. start() ties the
 * bars to the controller's events and to the end of the film, and the function it returns undoes
 * those ties. Subclasses decide through canPlay and setVolume when a film may start and how its
 * volume is set.
 */
import { computed, effect, type ReadonlySignal, signal, untracked } from "@preact/signals";
import { Bars } from "../../player_kit/controls/bars.ts";
import type { ControlledPlayer } from "../../player_kit/controls/controlled_player.ts";
import { Scrubber } from "../../player_kit/controls/scrubber.ts";
import { findOrNull } from "../../services/registry.ts";
import type { VideoFit } from "../configuration/player_configuration.ts";
import { torrentPreparation } from "../controller/opening/torrent_preparation.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import type { VideoValue } from "../engines/video_value.ts";
import { ScreenAdjustments } from "./adjustments/screen_adjustments.ts";
import { attempt, ControllerPlayback } from "./controller_playback.ts";

const revealAfterMs = 200;
const fadeMs = 300;
/**
 * The order is the cycle that cycleFit walks through.
 */
const fits: readonly VideoFit[] = ["none", "contain", "cover", "fill"];

/** What the three sets of controls have in common: a controller's film, and when its bars show. */
export class ControlsStateBase implements ControlledPlayer {
  readonly controller: TarvixController;
  readonly playback: ControllerPlayback;
  readonly scrubber: Scrubber;
  readonly bars: Bars<never>;
  readonly adjustments: ScreenAdjustments;
  /**
   * Follows the bars late on the way out: true as soon as they show, false only 300 ms after they
   * hide, so that the fade still counts as in view.
   */
  readonly #areInView = signal(false);
  #volumeBeforeMute: number | null = null;
  #fullScreenTimer: ReturnType<typeof setTimeout> | undefined;

  readonly areControlsInView: ReadonlySignal<boolean> = this.#areInView;
  readonly isMuted = computed(() => this.controller.displayValue.value.volume === 0);
  /**
   * A duration of 0 means a stream without end. Null doesn't, so until a duration arrives isLive
   * rests on the source's own flag.
   */
  readonly #isEndless = computed(() => this.controller.displayValue.value.duration === 0);
  readonly isFinished = computed(() => isPlaybackFinished(this.controller.displayValue.value));
  /** The picture is waited for, and nothing else says so. */
  readonly isLoading = computed(() => {
    // While not buffering, a stopped film with no duration yet is loading, and one paused with a
    // known duration is not.
    const { isPlaying, duration, isBuffering } = this.controller.displayValue.value;
    return torrentPreparation(this.controller.state) === null && (isBuffering || !(isPlaying || duration !== null));
  });

  constructor(controller: TarvixController) {
    this.controller = controller;
    this.playback = new ControllerPlayback(controller);
    this.scrubber = new Scrubber(this.playback);
    this.bars = new Bars(() => this.playback.isPlaying.peek() && !controller.areControlsHeld);
    this.adjustments = new ScreenAdjustments(controller);
  }

  /** Also a film that turns out to have no end. */
  get isLive(): boolean {
    return this.#isEndless.value || (this.controller.state.dataSource.value?.liveStream ?? false);
  }

  /** Until the answered function is called. */
  start(): () => void {
    const { controller, bars } = this;
    const reveal = setTimeout(() => bars.show(), revealAfterMs);
    const stops = [
      controller.onControlsVisibility((isVisible) => (isVisible ? bars.show() : bars.hide())),
      this.#tellVisibility(),
      effect(() => {
        if (this.isFinished.value && !this.isLive) bars.show();
      }),
    ];
    void this.adjustments.initScreenAdjustments();
    return () => {
      clearTimeout(reveal);
      // Without this, a full screen change just before the stop would still bring the bars back.
      clearTimeout(this.#fullScreenTimer);
      for (const stop of stops) stop();
      this.adjustments.dispose();
      this.scrubber.forget();
      // Comes after the stops, so #tellVisibility no longer reacts and this hiding posts no event.
      bars.hide();
    };
  }

  /** Who watches it again sees the picture at once. */
  togglePlay(): void {
    this.scrubber.settle();
    const { controller, bars } = this;
    const value = controller.displayValue.peek();
    // A film that is at its end but still reports playing gets paused, not started again.
    const isAgain = isPlaybackFinished(value) && !value.isPlaying;
    if (isAgain) bars.hide();
    else bars.show();
    if (value.isPlaying) {
      void attempt("pause", controller.pause());
      return;
    }
    // Asked only after the bars have changed, so a press that can't play yet still has a visible
    // answer.
    if (!this.canPlay(value)) return;
    void attempt("play", this.#play(isAgain));
  }

  /** Shown by the bar itself. */
  skip(seconds: number): void {
    this.bars.show();
    this.scrubber.skip(seconds);
  }

  toggleMute(): void {
    const { volume } = this.controller.displayValue.peek();
    this.bars.show();
    // Remembered before silencing: 0.7 is stored and set to 0, and the next press finds 0 and
    // restores 0.7. With nothing stored, sound returns at 0.5.
    if (volume > 0) this.#volumeBeforeMute = volume;
    void attempt("change the volume", this.setVolume(volume > 0 ? 0 : (this.#volumeBeforeMute ?? 0.5)));
  }

  cycleFit(): void {
    const { controller } = this;
    const fit = controller.state.overriddenFit.peek() ?? controller.configuration.fit;
    // From "fill", index 3, (3 + 1) % 4 gives 0, "none". A fit that isn't in the list has index -1
    // and also leads to "none".
    controller.changeOverriddenFit(fits[(fits.indexOf(fit) + 1) % fits.length]!);
    this.bars.show();
  }

  /** Out of full screen, else out of the page. */
  leave(): void {
    if (this.controller.state.isFullScreen.peek()) this.controller.exitFullScreen();
    else void findOrNull("navigator")?.requestBack();
  }

  toggleFullScreen(): void {
    this.bars.hide();
    this.controller.toggleFullScreen();
    clearTimeout(this.#fullScreenTimer);
    // The bars stay away for the 300 ms after the switch. A second press within that time restarts
    // the wait.
    this.#fullScreenTimer = setTimeout(() => this.bars.show(), fadeMs);
  }

  protected canPlay(_: VideoValue): boolean {
    return true;
  }

  protected setVolume(volume: number): Promise<void> {
    return this.controller.setVolume(volume);
  }

  async #play(isFinished: boolean): Promise<void> {
    // Awaited so that playing starts from the beginning and not from the end. If the seek fails,
    // neither play nor the cancelling of the countdown is reached.
    if (isFinished) await this.controller.seekTo(0);
    await this.controller.play();
    this.controller.cancelNextVideoCountdown();
  }

  /** Subtitles make room for the bars, and whoever shows the player may follow them too. */
  #tellVisibility(): () => void {
    let fade: ReturnType<typeof setTimeout> | undefined;
    const { controller, bars } = this;
    const tell = (areShown: boolean) => {
      // Bars that return within the fade drop the pending end of it, so the controller isn't told
      // that they are gone while they show.
      clearTimeout(fade);
      if (areShown) {
        this.#areInView.value = true;
        controller.postControlsVisibility(true);
      } else if (this.#areInView.value) {
        controller.postEvent("controlsHiddenStart");
        fade = setTimeout(() => {
          this.#areInView.value = false;
          controller.postControlsVisibility(false);
        }, fadeMs);
      }
    };
    const stop = effect(() => {
      const areShown = bars.areShown.value;
      // Whoever hears it may read other signals
      untracked(() => tell(areShown));
    });
    return () => {
      stop();
      clearTimeout(fade);
    };
  }
}

function isPlaybackFinished({ duration, position }: VideoValue): boolean {
  // The lower bound keeps endless streams out: with duration 0 every position from 0 on would
  // count as the end. At 5000 of 5000 the film is finished, at 4999 it isn't.
  return duration !== null && duration >= 1 && position >= duration;
}
