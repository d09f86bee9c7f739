import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { PlayerAdjustmentController } from "./player_adjustment_controller.ts";

export type LevelKind = "brightness" | "volume";

/** What is being changed, and how far up it is, 0 to 1. */
export interface ShownLevel {
  readonly kind: LevelKind;
  readonly level: number;
}

const brightnessKey = "tarvix5.display.brightness";
const stepPx = 3;
const step = 0.03;

/** The brightness of the screen and the volume of the device, changed by dragging up and down over the film. */
export class ScreenAdjustments {
  readonly #controller: TarvixController;
  readonly #writes = new PlayerAdjustmentController();
  readonly #changing = signal<ShownLevel | null>(null);
  /** Of the last drag, for one that ends before its level is known. */
  #generation = 0;
  #lastY = 0;

  /** Null while nothing is changed. */
  readonly changing: ReadonlySignal<ShownLevel | null> = this.#changing;

  constructor(controller: TarvixController) {
    this.#controller = controller;
  }

  /** The brightness that the viewer chose last. */
  async initScreenAdjustments(): Promise<void> {
    const generation = this.#generation;
    try {
      const level = (await readSavedBrightness()) ?? this.#controller.controlsConfiguration.initialBrightness;
      if (generation === this.#generation) this.#setBrightness(limited(level ?? platform().window.brightness));
    } catch (error) {
      log(`Unable to restore player brightness: ${errorText(error)}`);
    }
  }

  /** `y`: of the finger, in pixels. */
  async beginAdjustment(kind: LevelKind, y: number): Promise<void> {
    const generation = ++this.#generation;
    this.#lastY = y;
    try {
      // The player itself plays at full volume: that of the device decides
      const level = kind === "brightness" ? platform().window.brightness : await platform().mediaVolume.read();
      if (generation !== this.#generation) return;
      if (kind === "volume" && this.#controller.displayValue.peek().volume < 1) await this.#controller.setVolume(1);
      if (generation === this.#generation) this.#changing.value = { kind, level: limited(level) };
    } catch (error) {
      log(`Unable to start player adjustment: ${errorText(error)}`);
    }
  }

  /** One step for each movement, however far it went. */
  updateAdjustment(y: number): void {
    const changing = this.#changing.peek();
    const up = Math.trunc(this.#lastY) - Math.trunc(y);
    if (!changing || Math.abs(up) < stepPx) return;
    this.#lastY = y;
    const { kind } = changing;
    const level = limited(changing.level + (up > 0 ? step : -step));
    this.#changing.value = { kind, level };
    this.#writes.scheduleAdjustment(level, (next) =>
      kind === "brightness" ? this.#setBrightness(next) : platform().mediaVolume.set(next),
    );
  }

  endAdjustment(): void {
    this.#generation++;
    const ended = this.#changing.peek();
    if (!ended) return;
    this.#changing.value = null;
    this.#writes.flushAdjustment();
    if (ended.kind === "brightness") void saveBrightness(ended.level);
  }

  dispose(): void {
    this.#generation++;
    this.#changing.value = null;
    this.#writes.dispose();
  }

  #setBrightness(level: number): void {
    platform().window.setBrightness(level);
    this.#controller.noteBrightness(level);
  }
}

/** Null when the viewer never chose one. */
async function readSavedBrightness(): Promise<number | null> {
  const saved = await platform().preferences.getDouble(brightnessKey);
  return saved !== null && Number.isFinite(saved) ? limited(saved) : null;
}

async function saveBrightness(level: number): Promise<void> {
  try {
    await platform().preferences.setDouble(brightnessKey, level);
  } catch (error) {
    log(`Unable to save player brightness: ${errorText(error)}`);
  }
}

function limited(level: number): number {
  return Math.min(1, Math.max(0, level));
}
