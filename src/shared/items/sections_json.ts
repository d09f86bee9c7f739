/*
 * Reads a page of sections, items and filters from parsed JSON into messages, and writes such
 * messages back as plain JSON objects. The readers nest: each hands its lists to the reader of the
 * elements, and a value of the wrong kind throws through all of them, so no half-read page comes
 * out. Writing checks nothing and leaves null fields in as null. Filters go out one at a time,
 * once chosen.
 */
import { type JsonObject, parseJsonOrText } from "../json/ordered_json.ts";
import {
  readBool,
  readInteger,
  readList,
  readText,
  requireMember,
  requireObject,
  requireText,
  requireTextValue,
} from "../json/read_json.ts";
import { DataMain, FilterGroup, FilterItem, type MediaType, mediaTypes, SectionSite } from "../messages/index.ts";
import { itemBoxFromJson, itemBoxToJson } from "./item_box_json.ts";

/**
 * Missing and null both give null, but a text outside `mediaTypes` throws and so fails the page.
 */
function readMediaType(object: JsonObject): MediaType | null {
  const value = object.mediaType ?? null;
  return value === null ? null : requireMember(mediaTypes, value, "mediaType");
}

/** One bad element fails the whole page. */
export function dataMainFromJson(value: unknown): DataMain {
  const page = requireObject(value, "dataMain");
  return DataMain.make({
    title: readText(page, "title"),
    mediaType: readMediaType(page),
    sections: readList(page, "sections", sectionSiteFromJson),
    genres: readList(page, "genres", requireTextValue),
    startPage: readInteger(page, "startPage"),
    isLateLoad: readBool(page, "isLateLoad"),
    filtersGroup: readList(page, "filtersGroup", filterGroupFromJson),
  });
}

function sectionSiteFromJson(value: unknown): SectionSite {
  const section = requireObject(value, "section");
  // Only the name must be there. A missing `isFilterable` becomes false, while a missing `isGrid`
  // stays null, and missing items give an empty list.
  return SectionSite.make({
    name: requireText(section, "name"),
    items: readList(section, "items", itemBoxFromJson),
    mediaType: readMediaType(section),
    isGrid: readBool(section, "isGrid"),
    isFilterable: readBool(section, "isFilterable") ?? false,
    subtitle: readText(section, "subtitle"),
    flag: readText(section, "flag"),
    link: readText(section, "link"),
    goToGenre: readText(section, "goToGenre"),
    genre: readText(section, "genre"),
  });
}

function filterGroupFromJson(value: unknown): FilterGroup {
  const group = requireObject(value, "filter group");
  return FilterGroup.make({ label: readText(group, "label"), filters: readList(group, "filters", filterItemFromJson) });
}

function filterItemFromJson(value: unknown): FilterItem {
  const filter = requireObject(value, "filter");
  return FilterItem.make({ label: readText(filter, "label"), value: readText(filter, "value") });
}

/** Without the filter groups, which are never sent back. */
export function dataMainToJson(page: DataMain): JsonObject {
  const { title, mediaType, sections, genres, startPage, isLateLoad } = page;
  return { title, mediaType, sections: sections.map(sectionSiteToJson), genres, startPage, isLateLoad };
}

function sectionSiteToJson(section: SectionSite): JsonObject {
  const { name, subtitle, flag, items, isGrid, isFilterable, link, goToGenre, genre, mediaType } = section;
  // The arrow passes the item alone; `map` would hand its index over as a second argument.
  const entries = items.map((item) => itemBoxToJson(item));
  return { name, subtitle, flag, items: entries, isGrid, isFilterable, link, goToGenre, genre, mediaType };
}

/** A chosen filter as the engine takes it: its value is the JSON that the text holds, else the text. */
export function filterItemToJson(filter: FilterItem | null): JsonObject | null {
  // "12" goes out as the number 12, "drama" as the text itself. No filter gives null.
  return filter && { label: filter.label, value: parseJsonOrText(filter.value ?? "") };
}

export function dataMainFirstFilter(page: DataMain): FilterItem | null {
  // Groups without filters are passed over; null when no group has one.
  return page.filtersGroup?.find((group) => group.filters.length > 0)?.filters[0] ?? null;
}
