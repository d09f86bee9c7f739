/*
 * Moves the player between its places and tells the rest of the application about it. The frame is
 * made on the first open and kept through later closes, so a title, shape or move that comes
 * before it is dropped, while areas to keep clear are remembered. Opening chooses no place: that
 * takes a call to show.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { VNode } from "preact";
import { Fullscreen } from "./fullscreen.ts";
import type { Area } from "./mini_place.ts";
import { type FramePlace, PlayerFrame } from "./player_frame.ts";

/** Where the player shows: all over the application, small in its corner, or not at all. */
export class PlayerWindow {
  readonly #place = signal<FramePlace>("gone");
  readonly #onMini: (isMini: boolean) => void;
  /** Made for the first film. */
  #frame: PlayerFrame | null = null;
  #isOpen = false;
  #keepClear: readonly Area[] = [];

  readonly place: ReadonlySignal<FramePlace> = this.#place;
  readonly fullscreen = new Fullscreen();

  constructor(onMini: (isMini: boolean) => void) {
    this.#onMini = onMini;
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  open(draw: (frameWindow: Window) => VNode): void {
    this.#isOpen = true;
    this.#frame ??= new PlayerFrame();
    this.#frame.open(draw(this.#frame.window));
  }

  close(): void {
    // Set before the place changes, so that whoever reacts to "gone" already finds the player
    // closed.
    this.#isOpen = false;
    this.show("gone");
    this.#frame?.close();
  }

  show(place: FramePlace): void {
    const wasMini = this.#place.value === "mini";
    // Handed over before the frame turns mini, as the areas may have changed while it was
    // elsewhere.
    if (place === "mini") this.#frame?.keepClearOf(this.#keepClear);
    this.#place.value = place;
    this.#frame?.show(place);
    // Told only on crossing the border: "gone" to "mini" reports true, "mini" to "mini" nothing.
    if (wasMini !== (place === "mini")) this.#onMini(place === "mini");
  }

  /** For the time of something that the mini window would lie over. */
  hideMini(isHidden: boolean): void {
    // The place itself stays "mini", so its readers and the callback notice nothing, and showing
    // it again needs no memory.
    const place = this.#place.value;
    this.#frame?.show(isHidden && place === "mini" ? "behind" : place);
  }

  keepMiniClearOf(areas: readonly Area[]): void {
    this.#keepClear = areas;
    if (this.#place.value === "mini") this.#frame?.keepClearOf(areas);
  }

  /** What plays. */
  setTitle(title: string): void {
    if (this.#frame) this.#frame.title = title;
  }

  setPictureShape(width: number, height: number): void {
    this.#frame?.setPictureShape(width, height);
  }

  moveMini(byX: number, byY: number): void {
    this.#frame?.moveMini(byX, byY);
  }

  resizeMini(byWidth: number): void {
    this.#frame?.resizeMini(byWidth);
  }

  settleMini(): void {
    this.#frame?.settleMini();
  }
}
