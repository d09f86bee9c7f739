import { type ReadonlySignal, signal } from "@preact/signals";

const hideAfterMs = 4500;

/** When a player's bars and panels show. */
export class Bars<PanelName extends string> {
  readonly #mayHide: () => boolean;
  readonly #areShown = signal(false);
  readonly #panel = signal<PanelName | null>(null);
  readonly #isLocked = signal(false);
  #holds = 0;
  #timer = 0;

  readonly areShown: ReadonlySignal<boolean> = this.#areShown;
  readonly panel: ReadonlySignal<PanelName | null> = this.#panel;
  /** Nothing but the way out of the lock answers to touches. */
  readonly isLocked: ReadonlySignal<boolean> = this.#isLocked;

  /** They stay while `mayHide` says no. */
  constructor(mayHide: () => boolean) {
    this.#mayHide = mayHide;
  }

  /** Also whenever the viewer does something with them. */
  show(): void {
    this.#areShown.value = true;
    this.#wait();
  }

  /** Until the viewer does something else. */
  stay(): void {
    clearTimeout(this.#timer);
    this.#areShown.value = true;
  }

  hide(): void {
    clearTimeout(this.#timer);
    this.#panel.value = null;
    this.#areShown.value = false;
  }

  open(panel: PanelName): void {
    this.#panel.value = panel;
    this.show();
  }

  closePanel(): void {
    this.#panel.value = null;
    this.show();
  }

  lock(isLocked: boolean): void {
    this.#panel.value = null;
    this.#isLocked.value = isLocked;
    this.show();
  }

  /** They stay at least until the answered function is called. */
  hold(): () => void {
    let isHeld = true;
    this.#holds++;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.#holds--;
      this.#wait();
    };
  }

  #wait(): void {
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => {
      if (this.#panel.value === null && this.#holds === 0 && this.#mayHide()) this.hide();
      else if (this.#areShown.value) this.#wait();
    }, hideAfterMs);
  }
}
