import type { PageHistory } from "../platform/index.ts";

/** What a reload needs to bring a page back. */
export interface KeptPage {
  readonly name: string;
  readonly arguments: unknown;
}

interface Place {
  readonly lumora: true;
  readonly index: number;
  /** As in `Wanted`, when the place was written. */
  readonly key: string;
  readonly pages: readonly KeptPage[];
}

/** The open pages as the browser's list of places is to show them. */
export interface Wanted {
  readonly depth: number;
  /** Changes with all that is to be written. */
  readonly key: string;
  readonly path: string;
  readonly pages: readonly KeptPage[];
}

export interface HistoryMirrorOptions {
  wanted(): Wanted;
  /** The user pressed the browser's back button. */
  onBack(): void;
  /** The user went forward to a page that was closed. */
  onForward(page: KeptPage): void;
}

/**
 * Keeps the browser's list of places in line with the open pages. The browser moves only after a while, so there is one
 * step at a time, and after each arrival another look at what is wanted.
 */
export class HistoryMirror {
  readonly #history: PageHistory;
  readonly #options: HistoryMirrorOptions;
  readonly #stops: (() => void)[];
  /** Place of the lowest page. */
  #base: number;
  #at: number;
  #highest: number;
  #writtenKey = "";
  /** Where the browser was sent; null while it stands still. */
  #aim: number | null = null;
  readonly keptPages: readonly KeptPage[];

  constructor(history: PageHistory, options: HistoryMirrorOptions) {
    this.#history = history;
    this.#options = options;
    const place = readPlace(history.state);
    this.#base = this.#at = this.#highest = place?.index ?? 0;
    this.keptPages = place?.pages ?? [{ name: history.path, arguments: null }];
    this.#stops = [history.onTraverse((state) => this.#arrive(state))];
    // A back button on the lowest page must reach the application, and browsers pass over places that were written
    // before the user did anything.
    if (this.#base === 0) {
      this.#stops.push(
        history.onInteraction(() => {
          this.#base++;
          this.update();
        }),
      );
    }
  }

  update(): void {
    if (this.#aim !== null) return;
    const wanted = this.#options.wanted();
    if (wanted.depth === 0) return;
    const target = this.#base + wanted.depth - 1;
    if (this.#at > target || (this.#at < target && this.#highest >= target)) {
      this.#aim = target;
      this.#history.go(target - this.#at);
      return;
    }
    while (this.#at < target) {
      this.#at++;
      this.#history.push(this.#place(wanted, this.#at), wanted.path);
      this.#highest = this.#at;
      this.#writtenKey = wanted.key;
    }
    if (this.#writtenKey !== wanted.key) {
      this.#history.replace(this.#place(wanted, this.#at), wanted.path);
      this.#writtenKey = wanted.key;
    }
  }

  dispose(): void {
    for (const stop of this.#stops) stop();
  }

  #place(wanted: Wanted, index: number): Place {
    return { lumora: true, index, key: wanted.key, pages: wanted.pages };
  }

  #arrive(state: unknown): void {
    const from = this.#at;
    const place = readPlace(state);
    this.#at = place?.index ?? from - 1;
    this.#writtenKey = place?.key ?? "";
    // The user may press back while the browser is on its way, and arrive further back at once.
    const aim = this.#aim;
    this.#aim = null;
    if (this.#at < (aim ?? from)) this.#options.onBack();
    else if (aim === null && this.#at > from && place) {
      const page = place.pages.at(-1);
      if (page) this.#options.onForward(page);
    }
    this.update();
  }
}

function readPlace(state: unknown): Place | null {
  const place = state as Place | null;
  return place?.lumora === true && Array.isArray(place.pages) && Number.isInteger(place.index) ? place : null;
}
