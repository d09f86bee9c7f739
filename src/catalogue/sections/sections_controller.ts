import { type ReadonlySignal, signal } from "@preact/signals";
import { dataMainFirstFilter } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { DataMain, FilterItem, SectionSite } from "../../shared/messages/index.ts";
import { PagedContent, pick, type SnackBarHandle, showSnackBar } from "../../ui_kit/index.ts";
import { requestPage, requestSections, type SectionsRequest } from "./sections_request.ts";
import {
  completedPage,
  filterableSections,
  type ShownSection,
  withFilteredSections,
  withoutRepeats,
} from "./shown_sections.ts";

export interface ShownPage {
  readonly kind: "shown";
  /** As the engine described it at first, with its genres and filters. */
  readonly page: DataMain;
  readonly sections: readonly ShownSection[];
  readonly filter: FilterItem | null;
  /** The last section's entries. */
  readonly paged: PagedContent;
}

/** "loading": there is nothing to show yet. */
export type SectionsState = { readonly kind: "loading" } | { readonly kind: "failed" } | ShownPage;

/**
 * A page of sections: the home of a site or a genre. What shows stays until something better has come: a site that
 * hangs or answers nonsense only costs the change that was asked for.
 */
export class SectionsController {
  readonly #state = signal<SectionsState>({ kind: "loading" });
  readonly #isRefreshing = signal(false);
  #request: SectionsRequest | null = null;
  /** The page that shows again when a change fails. */
  #settled: ShownPage | null = null;
  #current = new AbortController();
  #isInFront = true;
  /** Tells that a change failed. */
  #notice: SnackBarHandle | null = null;

  readonly state: ReadonlySignal<SectionsState> = this.#state;
  /** A newer form of the page that shows is on its way. */
  readonly isRefreshing: ReadonlySignal<boolean> = this.#isRefreshing;

  /** Which page shows; null before the first `open`. */
  get request(): SectionsRequest | null {
    return this.#request;
  }

  open(request: SectionsRequest): Promise<void> {
    this.#request = request;
    this.#settled?.paged.dispose();
    this.#settled = null;
    return this.reload();
  }

  async reload(): Promise<void> {
    const request = this.#request;
    if (!request) return;
    const signal = this.#begin();
    this.#state.value = this.#settled ?? { kind: "loading" };
    this.#isRefreshing.value = this.#settled !== null;
    await this.#change(
      signal,
      () => this.reload(),
      async () => {
        let page = await requestPage(request, signal);
        if (page.isLateLoad) {
          page = completedPage(await requestSections(request, page, dataMainFirstFilter(page), null, signal), page);
        }
        const filtered = page.filtersGroup?.length ? new Set(filterableSections(page)) : new Set<SectionSite>();
        return this.#shown(page, page, { sections: page.sections, filtered }, dataMainFirstFilter(page));
      },
    );
  }

  /** One of the page's filters; the sections that it applies to wait for their titles meanwhile. */
  async chooseFilter(filter: FilterItem): Promise<void> {
    const [request, state, settled] = [this.#request, this.#state.value, this.#settled];
    if (!request || !settled || state.kind !== "shown" || state.filter === filter) return;
    const signal = this.#begin();
    const { page } = settled;
    const waiting = withFilteredSections(page, []);
    const sections = waiting.sections.map((section) => {
      const isWaiting = waiting.filtered.has(section);
      return { ...shownSection(page, section, isWaiting), isLoading: isWaiting };
    });
    this.#state.value = { ...settled, sections, filter };
    await this.#change(
      signal,
      () => this.chooseFilter(filter),
      async () => {
        const answer = completedPage(await requestSections(request, page, filter, null, signal), page);
        return this.#shown(page, answer, withFilteredSections(page, answer.sections), filter);
      },
    );
  }

  /** On another page nobody wants to hear of this one. */
  setInFront(isInFront: boolean): void {
    this.#isInFront = isInFront;
    if (!isInFront) this.#notice?.close();
  }

  dispose(): void {
    this.#current.abort();
    this.#notice?.close();
    this.#settled?.paged.dispose();
  }

  #begin(): AbortSignal {
    this.#current.abort();
    this.#notice?.close();
    this.#current = new AbortController();
    this.#isRefreshing.value = false;
    return this.#current.signal;
  }

  /** Shows the outcome, unless something else was asked for meanwhile. */
  async #change(signal: AbortSignal, tryAgain: () => void, load: () => Promise<ShownPage>): Promise<void> {
    try {
      const next = await load();
      if (signal.aborted) return;
      this.#settled?.paged.dispose();
      this.#settled = next;
      this.#state.value = next;
    } catch (error) {
      if (signal.aborted) return;
      log(`The catalogue page was not loaded: ${errorText(error)}`);
      this.#state.value = this.#settled ?? { kind: "failed" };
      if (this.#settled && this.#isInFront) this.#notice = sayThatItFailed(tryAgain);
    }
    this.#isRefreshing.value = false;
  }

  /** `described` is the page as the engine gave it last; that is what further pages are asked for with. */
  #shown(
    page: DataMain,
    described: DataMain,
    { sections, filtered }: ReturnType<typeof withFilteredSections>,
    filter: FilterItem | null,
  ): ShownPage {
    const request = this.#request!;
    const last = sections.at(-1);
    const paged = new PagedContent({
      startPage: last ? described.startPage : null,
      firstItems: withoutRepeats(last?.items ?? []),
      loadPage: async (startPage, signal) => {
        const answer = await requestSections(request, described, filter, startPage, signal);
        return answer.sections.flatMap((section) => section.items);
      },
    });
    const shown = sections.map((section) => shownSection(page, section, filtered.has(section)));
    if (last) shown.push({ ...shown.pop()!, items: paged.items });
    return { kind: "shown", page, sections: shown, filter, paged };
  }
}

function shownSection(page: DataMain, section: SectionSite, isFiltered: boolean): ShownSection {
  const mediaType = section.mediaType ?? page.mediaType ?? "movie";
  return { section, mediaType, items: withoutRepeats(section.items), isFiltered, isLoading: false };
}

function sayThatItFailed(tryAgain: () => void): SnackBarHandle {
  return showSnackBar({
    text: pick("El sitio no respondió.", "The site didn't answer."),
    action: { label: pick("Reintentar", "Try again"), run: tryAgain },
    durationMs: 8000,
  });
}
