/*
 * Turns the flat list of entries into the ordered folders of the library.
 */
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { torrentsSection, webDownloadsSection } from "../../engine/library/library_items.ts";

export interface LibraryGroup {
  readonly section: string;
  readonly items: readonly LibraryItem[];
}

const rank = (section: string) => (section === webDownloadsSection ? 0 : section === torrentsSection ? 1 : 2);

/** The downloads first, then the folders by name; the entries in each keep their order. */
export function groupBySection(items: readonly LibraryItem[]): readonly LibraryGroup[] {
  // A section without entries gets no group.
  const groups = Map.groupBy(items, ({ section }) => section);
  // Names are lower-cased only for comparing, so "apple" comes before "Zoo"; rank decides first,
  // whatever the names.
  return [...groups]
    .map(([section, ofSection]) => ({ section, items: ofSection, name: section.toLowerCase() }))
    .sort((a, b) => rank(a.section) - rank(b.section) || (a.name < b.name ? -1 : Number(a.name > b.name)));
}
