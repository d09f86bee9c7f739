import { computed, type ReadonlySignal, signal } from "@preact/signals";

const hideAfterMs = 4500;

/** When a player's bars and panels show. */
export class Bars<PanelName extends string> {
  readonly #mayHide: () => boolean;
  readonly #areShown = signal(false);
  /** The open one, after those that led to it. */
  readonly #panels = signal<readonly PanelName[]>([]);
  readonly #isLocked = signal(false);
  readonly #reasons = new Set<() => boolean>();
  #holds = 0;
  #timer = 0;

  readonly areShown: ReadonlySignal<boolean> = this.#areShown;
  readonly panel: ReadonlySignal<PanelName | null> = computed(() => this.#panels.value.at(-1) ?? null);
  /** Another panel led to the open one. */
  readonly isPanelInside: ReadonlySignal<boolean> = computed(() => this.#panels.value.length > 1);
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

  hide(): void {
    clearTimeout(this.#timer);
    this.#panels.value = [];
    this.#areShown.value = false;
  }

  open(panel: PanelName): void {
    this.#showPanels([panel]);
  }

  /** From the open panel, to which the way back leads. */
  openInside(panel: PanelName): void {
    this.#showPanels([...this.#panels.value, panel]);
  }

  /** To the panel before, or out of the only one. */
  leavePanel(): void {
    this.#showPanels(this.#panels.value.slice(0, -1));
  }

  closePanel(): void {
    this.#showPanels([]);
  }

  lock(isLocked: boolean): void {
    this.#isLocked.value = isLocked;
    this.#showPanels([]);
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

  /** They also stay as long as this is true when they would hide, until the answered function is called. */
  stayWhile(isWanted: () => boolean): () => void {
    this.#reasons.add(isWanted);
    return () => void this.#reasons.delete(isWanted);
  }

  #showPanels(panels: readonly PanelName[]): void {
    this.#panels.value = panels;
    this.show();
  }

  #wait(): void {
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => {
      const isWanted = this.#holds > 0 || [...this.#reasons].some((reason) => reason());
      if (this.panel.value === null && !isWanted && this.#mayHide()) this.hide();
      else if (this.#areShown.value) this.#wait();
    }, hideAfterMs);
  }
}
