import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { PageHistory } from "../platform/index.ts";
import { overlays } from "../ui_kit/index.ts";
import { HistoryMirror, type KeptPage, type Wanted } from "./history_mirror.ts";
import type { PageView } from "./route_table.ts";

declare module "../services/registry.ts" {
  interface Services {
    navigator: Navigator;
  }
}

/** One opened page. */
export interface PageEntry {
  readonly key: string;
  /** Such as "/details/12"; empty for a page that was pushed without a route. */
  readonly name: string;
  readonly arguments: unknown;
  /** Only for a page without a route. */
  readonly view: PageView | null;
}

type NewPage = Omit<PageEntry, "key">;
type OpenedPage = PageEntry & {
  /** In place of its own ones after a reload. */
  keptArguments?: unknown;
  readonly close: (result: unknown) => void;
};

/** Swallows a request to go back by answering true. Higher priorities are asked first, then the younger handler. */
export interface BackHandler {
  readonly name: string;
  readonly priority: number;
  handle(): boolean | Promise<boolean>;
}

export const backPriority = { overlay: 100, player: 50, page: 10 } as const;

/** The pages that lie on top of each other. */
export class Navigator {
  readonly #pages = signal<readonly OpenedPage[]>([]);
  readonly #handlers: BackHandler[] = [];
  readonly #mirror: HistoryMirror;
  #lastKey = 0;
  /** Of kept arguments. */
  #changes = 0;
  #keptPage: KeptPage | null = null;
  #asking: BackHandler | null = null;

  readonly pages: ReadonlySignal<readonly PageEntry[]> = this.#pages;
  /** Name of the page in front, or of the nearest named one below it. */
  readonly currentRoute: ReadonlySignal<string> = computed(
    () => this.#pages.value.findLast((page) => page.name !== "")?.name ?? "",
  );

  constructor(history: PageHistory) {
    this.#mirror = new HistoryMirror(history, {
      wanted: () => this.#wanted(),
      onBack: () => void this.requestBack(),
      onForward: (page) => {
        // They would lie over the page
        overlays.closeAll();
        void this.toNamed(page.name, page.arguments);
      },
    });
  }

  /** The pages that were open before a reload, or the one that the address names; the lowest first. */
  get keptPages(): readonly KeptPage[] {
    return this.#mirror.keptPages;
  }

  /** A reload opens the page with these arguments in place of its own. */
  keepArguments(key: string, args: unknown): void {
    const page = this.#pages.peek().find((opened) => opened.key === key);
    if (!page) return;
    page.keptArguments = args;
    this.#changes++;
    this.#mirror.update();
  }

  /** A reload opens this page too, over the others. */
  keepPage(page: KeptPage | null): void {
    if (page === this.#keptPage) return;
    this.#keptPage = page;
    this.#changes++;
    this.#mirror.update();
  }

  /** Ends with the page's result when it is closed. */
  toNamed(name: string, args: unknown = null): Promise<unknown> {
    return this.#replaceFrom(this.#pages.value.length, { name, arguments: args, view: null });
  }

  /** Opens a page in place of the one in front. */
  offNamed(name: string, args: unknown = null): Promise<unknown> {
    return this.#replaceFrom(this.#pages.value.length - 1, { name, arguments: args, view: null });
  }

  /** Opens a page without a route of its own. */
  push(view: PageView): Promise<unknown> {
    return this.#replaceFrom(this.#pages.value.length, { name: "", arguments: null, view });
  }

  offAllNamed(name: string, args: unknown = null): Promise<unknown> {
    return this.#replaceFrom(0, { name, arguments: args, view: null });
  }

  offAll(view: PageView): Promise<unknown> {
    return this.#replaceFrom(0, { name: "", arguments: null, view });
  }

  /** Closes the page in front without asking anybody. The lowest page stays. */
  back(result: unknown = null): void {
    this.#cut(this.#pages.value.length - 1, result);
  }

  /** Closes exactly this page, with those above it; does nothing once it is gone. */
  close(key: string, result: unknown = null): void {
    this.#cut(
      this.#pages.value.findIndex((page) => page.key === key),
      result,
    );
  }

  /** Closes pages until the one in front fits, or only the lowest is left. */
  closeUntil(fits: (page: PageEntry) => boolean): void {
    this.#cut(Math.max(this.#pages.value.findLastIndex(fits), 0) + 1, null);
  }

  onBack(handler: BackHandler): () => void {
    this.#handlers.unshift(handler);
    return () => {
      const index = this.#handlers.indexOf(handler);
      if (index >= 0) this.#handlers.splice(index, 1);
    };
  }

  /**
   * The user wants to go back. While a handler thinks about it, only handlers of a higher priority are asked, so that a
   * second press closes the question that the first one raised.
   */
  async requestBack(): Promise<void> {
    const asking = this.#asking;
    for (const handler of this.#handlers.toSorted((a, b) => b.priority - a.priority)) {
      if (asking && handler.priority <= asking.priority) return;
      const answer = handler.handle();
      if (answer === true) return;
      if (answer === false) continue;
      this.#asking = handler;
      try {
        if (await answer) return;
      } finally {
        this.#asking = asking;
      }
    }
    if (!asking) this.back();
  }

  dispose(): void {
    this.#mirror.dispose();
  }

  #replaceFrom(index: number, page: NewPage): Promise<unknown> {
    return new Promise((close) => {
      const gone = this.#pages.value.slice(index);
      const opened = { ...page, key: String(++this.#lastKey), close };
      this.#pages.value = [...this.#pages.value.slice(0, index), opened];
      this.#mirror.update();
      for (const old of gone.reverse()) old.close(null);
    });
  }

  #cut(length: number, result: unknown): void {
    const gone = this.#pages.value.slice(length);
    if (length < 1 || gone.length === 0) return;
    this.#pages.value = this.#pages.value.slice(0, length);
    this.#mirror.update();
    for (const old of gone.slice(1).reverse()) old.close(null);
    gone[0]!.close(result);
  }

  #wanted(): Wanted {
    const pages = this.#pages.value;
    const named = pages.filter((page) => page.name !== "");
    const more = this.#keptPage ? [this.#keptPage] : [];
    return {
      depth: pages.length,
      key: `${pages.at(-1)?.key} ${this.#changes}`,
      path: this.currentRoute.peek() || "/",
      pages: [
        ...named.map((page) => ({ name: page.name, arguments: page.keptArguments ?? page.arguments })),
        ...more,
      ].map((page) => ({ name: page.name, arguments: keepable(page.arguments) })),
    };
  }
}

/** Arguments that can't be written down, such as functions, are lost at a reload. */
function keepable(value: unknown): unknown {
  try {
    return structuredClone(value);
  } catch {
    return null;
  }
}
