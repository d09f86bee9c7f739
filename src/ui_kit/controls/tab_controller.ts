import { type ReadonlySignal, signal } from "@preact/signals";

export type TabListener = (tabs: TabController) => void;

/** Which of several tabs shows. */
export class TabController {
  readonly length: number;
  readonly #index;
  readonly #isChanging = signal(false);
  readonly #listeners = new Set<TabListener>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(length: number, initialIndex = 0) {
    this.length = length;
    this.#index = signal(initialIndex);
  }

  get index(): ReadonlySignal<number> {
    return this.#index;
  }

  /** From the start of a change until its movement has ended. */
  get isChanging(): ReadonlySignal<boolean> {
    return this.#isChanging;
  }

  animateTo(index: number, durationMs = 300): void {
    if (index === this.#index.value || index < 0 || index >= this.length) return;
    clearTimeout(this.#timer);
    this.#index.value = index;
    this.#isChanging.value = true;
    this.#timer = setTimeout(() => {
      this.#isChanging.value = false;
      this.#tell();
    }, durationMs);
    this.#tell();
  }

  /** Called at the start of each change and at its end; `isChanging` tells them apart. */
  onChange(listener: TabListener): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#listeners.clear();
  }

  #tell(): void {
    for (const listener of [...this.#listeners]) listener(this);
  }
}
