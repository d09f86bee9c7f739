import { bool, int32, list, optional, type RecordOf, record, string } from "../wire/index.ts";
import { ItemBox } from "./item_box.ts";
import { MediaType } from "./media_type.ts";

export const FilterItem = record("FilterItem", {
  label: optional(string),
  /** Often a JSON text. */
  value: optional(string),
});
export type FilterItem = RecordOf<typeof FilterItem>;

export const FilterGroup = record("FilterGroup", { label: optional(string), filters: list(FilterItem) });
export type FilterGroup = RecordOf<typeof FilterGroup>;

export const SectionSite = record("SectionSite", {
  name: string,
  items: list(ItemBox),
  /** Absent: that of the page, and movie when that is absent too. */
  mediaType: optional(MediaType),
  isGrid: optional(bool),
  isFilterable: optional(bool),
  subtitle: optional(string),
  flag: optional(string),
  link: optional(string),
  goToGenre: optional(string),
  genre: optional(string),
});
export type SectionSite = RecordOf<typeof SectionSite>;

/** The description of a sections page, such as a site's home. */
export const DataMain = record("DataMain", {
  title: optional(string),
  mediaType: optional(MediaType),
  sections: list(SectionSite),
  genres: optional(list(string)),
  /** Where paged loading starts; absent when the page is not paged. */
  startPage: optional(int32),
  /** The sections are to be fetched with a further request. */
  isLateLoad: optional(bool),
  filtersGroup: optional(list(FilterGroup)),
});
export type DataMain = RecordOf<typeof DataMain>;
