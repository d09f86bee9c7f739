import { type ReadonlySignal, signal } from "@preact/signals";
import { useMemo } from "preact/hooks";

/** A view's handle on the focus of one control. */
export class FocusNode {
  readonly #hasFocus = signal(false);
  readonly #listeners = new Set<(hasFocus: boolean) => void>();
  #element: HTMLElement | null = null;
  #isWanted = false;
  #canRequestFocus = true;

  /** The control's `ref`. */
  readonly attach = (element: HTMLElement | null): void => {
    this.#element?.removeEventListener("focus", this.#focused);
    this.#element?.removeEventListener("blur", this.#blurred);
    this.#element = element;
    if (!element) {
      this.#change(false);
      return;
    }
    element.addEventListener("focus", this.#focused);
    element.addEventListener("blur", this.#blurred);
    this.canRequestFocus = this.#canRequestFocus;
    if (this.#isWanted) this.requestFocus();
  };

  get hasFocus(): ReadonlySignal<boolean> {
    return this.#hasFocus;
  }

  get element(): HTMLElement | null {
    return this.#element;
  }

  get canRequestFocus(): boolean {
    return this.#canRequestFocus;
  }

  set canRequestFocus(can: boolean) {
    this.#canRequestFocus = can;
    this.#element?.toggleAttribute("data-focus-skip", !can);
  }

  /** Before the control is on the page, it takes the focus as soon as it appears. */
  requestFocus(): void {
    if (!this.#canRequestFocus) return;
    this.#isWanted = !this.#element;
    this.#element?.focus({ preventScroll: true });
  }

  /** Until the answered function is called. */
  onChange(listener: (hasFocus: boolean) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  dispose(): void {
    this.attach(null);
    this.#isWanted = false;
    this.#listeners.clear();
  }

  readonly #focused = () => this.#change(true);
  readonly #blurred = () => this.#change(false);

  #change(hasFocus: boolean): void {
    if (this.#hasFocus.value === hasFocus) return;
    this.#hasFocus.value = hasFocus;
    for (const listener of [...this.#listeners]) listener(hasFocus);
  }
}

/** The given node, or one of the view's own. */
export function useFocusNode(given?: FocusNode | null): FocusNode {
  return useMemo(() => given ?? new FocusNode(), [given]);
}
