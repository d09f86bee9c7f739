/*
 * Builds the pages of a site: its home, with rows and a grid of the whole catalogue, and the page
 * of a genre or of a row. getDataMain makes the first page; getSectionsDatamain takes that page
 * back and brings the late rows, a further page of the grid or a filtered one. Nothing is stored
 * here between calls, so what a follow-up needs, such as title, startPage and isLateLoad, travels
 * in dataMain.
 */
import { itemOf } from "./items.js";
import { askSite, languageOn } from "./world.js";

function filtersIn(language) {
  const say = (es, en) => (language === "es" ? es : en);
  // Values become JSON text, so that words, numbers and objects fit one field: the films' is
  // {"kind":"movie"}, comedy's is 35.
  const filter = (label, value) => ({ label, value: JSON.stringify(value) });
  return [
    {
      label: say("Mostrar", "Show"),
      filters: [
        filter(say("Todo", "Everything"), "all"),
        filter(say("Películas", "Films"), { kind: "movie" }),
        filter(say("Series", "Series"), { kind: "tv" }),
      ],
    },
    {
      label: say("Época", "Period"),
      filters: [
        filter(say("Últimos dos años", "Last two years"), { from: 2024 }),
        filter("2020-2023", { from: 2020, to: 2023 }),
        filter(say("Antes de 2020", "Before 2020"), { to: 2019 }),
      ],
    },
    {
      label: say("Género", "Genre"),
      filters: [filter(say("Comedia", "Comedy"), 35), filter("Drama", 18), filter(say("Suspenso", "Thriller"), 53)],
    },
  ];
}

/**
 * A number is a genre, so 35 becomes { genre: 35 }; an object such as { from: 2020, to: 2023 } is
 * a query already. Anything else, such as no selection, adds no condition.
 */
function queryOf(selected) {
  const value = selected?.value;
  if (typeof value === "number") return { genre: value };
  return value && typeof value === "object" ? value : {};
}

async function gridSection(site, name, query) {
  const cards = await askSite(site, "list", query);
  return { name, isGrid: true, isFilterable: true, items: cards.map((card) => itemOf(card, site)) };
}

const gridName = (site) => (languageOn(site) === "es" ? "Todo el catálogo" : "The whole catalogue");

async function homeSections(site) {
  // Both are asked for together; if either fails, so does the whole page.
  const [shelves, grid] = await Promise.all([askSite(site, "shelves"), gridSection(site, gridName(site), {})]);
  const rows = shelves.map((shelf) => ({
    name: shelf.name,
    subtitle: shelf.note,
    flag: shelf.badge,
    genre: shelf.genre,
    mediaType: shelf.kind,
    items: shelf.titles.map((card) => itemOf(card, site)),
  }));
  return [...rows, grid];
}

/** What a genre page lists, films and series alike: a genre by id or name, a category, the newest titles, or all. */
function genreQuery({ dataMain, genreId, categoryId, idSite }) {
  if (genreId != null) return { genre: genreId };
  if (categoryId != null) return { category: categoryId };
  if (["estrenos", "new releases"].includes(dataMain.title.toLowerCase())) return { sort: "new" };
  // Must come before the last line, which would ask for the grid's heading as if it were a genre.
  if (dataMain.title === gridName(idSite)) return {};
  return { genre: dataMain.title };
}

/** A genre page; a row's heading leads to one too, which then has the row's titles. */
async function genreSection(args) {
  const { idSite, dataMain } = args;
  const section = await gridSection(idSite, dataMain.title, genreQuery(args));
  // An empty grid can mean that the title is a row's heading, so the row of that name lends its
  // titles. Without such a row the section stays empty.
  if (section.items.length > 0) return section;
  const shelf = (await askSite(idSite, "shelves")).find(({ name }) => name === dataMain.title);
  return { ...section, items: (shelf?.titles ?? []).map((card) => itemOf(card, idSite)) };
}

export async function getDataMain(args) {
  const { dataMain, idSite } = args;
  if (dataMain?.title) {
    const section = await genreSection(args);
    return {
      title: dataMain.title,
      mediaType: dataMain.mediaType,
      genres: dataMain.genres,
      startPage: 2,
      sections: [section],
    };
  }
  const genres = (await askSite(idSite, "genres")).map((genre) => genre.name);
  const page = { mediaType: "movie", genres, startPage: 2, filtersGroup: filtersIn(languageOn(idSite)) };
  // One site shows its page at once and brings the rows afterwards.
  if (idSite === "Lumora") return { ...page, isLateLoad: true, sections: [] };
  return { ...page, sections: await homeSections(idSite) };
}

export async function getSectionsDatamain(args) {
  const { dataMain, idSite, filterItemSelected } = args;
  const page = { ...dataMain, isLateLoad: false };
  // This call ignores filters and startPage. The returned page has the flag cleared, so sending it
  // back leads to the grid below.
  if (dataMain.isLateLoad) return { ...page, sections: await homeSections(idSite) };

  // Later entries win: on a genre's page, the filter 18 replaces the page's own genre, while a
  // period is added to it.
  const section = await gridSection(idSite, dataMain.title ?? gridName(idSite), {
    ...(dataMain.title ? genreQuery(args) : {}),
    ...queryOf(filterItemSelected),
    page: dataMain.startPage,
  });
  return { ...page, startPage: 2, sections: [section] };
}
