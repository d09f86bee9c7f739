import type { ReadonlySignal } from "@preact/signals";
import { type DataMain, type ItemBox, type MediaType, SectionSite } from "../../shared/messages/index.ts";

/** A section as it stands on the page. */
export interface ShownSection {
  readonly section: SectionSite;
  readonly mediaType: MediaType;
  /** The last section of a page grows. */
  readonly items: readonly ItemBox[] | ReadonlySignal<readonly ItemBox[]>;
  /** The page's filters decide what it has. */
  readonly isFiltered: boolean;
  /** Its titles are on their way. */
  readonly isLoading: boolean;
}

/** What an answer leaves empty stays as the page had it. */
export function completedPage(answer: DataMain, before: DataMain): DataMain {
  const filled = <T>(list: readonly T[] | null, other: readonly T[] | null) => (list?.length ? list : other);
  return {
    ...answer,
    title: answer.title ?? before.title,
    mediaType: answer.mediaType ?? before.mediaType,
    genres: filled(answer.genres, before.genres),
    filtersGroup: filled(answer.filtersGroup, before.filtersGroup),
    startPage: answer.startPage ?? before.startPage,
    isLateLoad: false,
  };
}

/**
 * Puts the sections that a filter brought into the place of those it applies to. `filtered` is where they stand; a place
 * without sections keeps an empty one, so that it can be seen that nothing fits.
 */
export function withFilteredSections(
  page: DataMain,
  answered: readonly SectionSite[],
): { readonly sections: readonly SectionSite[]; readonly filtered: ReadonlySet<SectionSite> } {
  const replaced = filterableSections(page);
  const first = replaced[0] ?? SectionSite.make({ name: page.title ?? "", items: [], isGrid: true });
  const put = answered.length > 0 ? answered : [{ ...first, items: [] }];
  const sections = page.sections.flatMap((section) => {
    if (section === first) return put;
    return replaced.includes(section) ? [] : [section];
  });
  return { sections: sections.length > 0 ? sections : put, filtered: new Set(put) };
}

/** Those marked for it; when none is, all. */
export function filterableSections(page: DataMain): readonly SectionSite[] {
  const marked = page.sections.filter((section) => section.isFilterable);
  return marked.length > 0 ? marked : page.sections;
}

export function withoutRepeats(items: readonly ItemBox[]): readonly ItemBox[] {
  return [...new Map(items.map((item) => [item.id, item])).values()];
}
