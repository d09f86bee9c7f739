import { act } from "./application.js";

/** Finds the video on a web page, such as a trailer's. The application's own client keeps the page's cookies. */
export async function loadLinksByUrl({ url }) {
  const { status, body } = await act("fetchUrl", { url });
  if (status !== 200) return null;
  const [, source] = /<(?:video|source)\b[^>]*\ssrc="([^"]+)"/.exec(body) ?? [];
  if (!source) return null;
  const [, title] = /<title>([^<]*)<\/title>/.exec(body) ?? [];
  const file = new URL(source.replaceAll("&amp;", "&"), url).href;
  return { file, title, nameExtractor: "Video", isCast: true, isDownladable: true };
}

const searchPages = {
  filmaffinity: (words) => `https://www.filmaffinity.com/es/search.php?stext=${words}`,
  imdb: (words) => `https://www.imdb.com/find/?s=tt&q=${words}`,
};

/** These titles have no page of their own out there: the best answer is a search for them. */
export function resolveExternalLink({ site, title, year }) {
  if (!Object.hasOwn(searchPages, site)) return null;
  const words = encodeURIComponent(year ? `${title} ${year}` : title);
  return { url: searchPages[site](words), source: "search", score: 0.2 };
}
