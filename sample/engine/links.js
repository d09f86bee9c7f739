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
