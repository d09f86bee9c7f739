import type { Signal } from "@preact/signals";

const hidingOffset = 24;

/** Hides the bar while the user scrolls on through a list, and brings it back on the way to its start. */
export class BarHiding {
  readonly #barHidden: Signal<boolean>;
  /** Of the views that the user has touched; others are only moved by the application. */
  readonly #offsets = new WeakMap<Element, number>();

  constructor(barHidden: Signal<boolean>) {
    this.#barHidden = barHidden;
  }

  /** To be called for a wheel or a press, which come before the first scroll event. */
  readonly touched = ({ target }: Event): void => {
    for (let view = target instanceof Element ? target : null; view; view = view.parentElement) {
      if (!this.#offsets.has(view)) this.#offsets.set(view, view.scrollTop);
    }
  };

  readonly scrolled = ({ target }: Event): void => {
    const before = target instanceof Element ? this.#offsets.get(target) : undefined;
    // A page that isn't shown only changes its height.
    if (!(target instanceof Element) || before === undefined || target.closest("[inert]")) return;
    const offset = target.scrollTop;
    this.#offsets.set(target, offset);
    if (offset < before) {
      // At its end a list only springs back, or has become shorter.
      const isAtEnd = offset > 0 && offset >= target.scrollHeight - target.clientHeight - 1;
      if (!isAtEnd) this.#barHidden.value = false;
    } else if (offset > before && offset > hidingOffset) this.#barHidden.value = true;
  };
}
