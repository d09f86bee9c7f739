import { type Fields, fieldsOf } from "../tmdb/fields.ts";

export interface PageRating {
  /** 0 to 10. */
  readonly score: number;
  readonly votes: number;
}

/**
 * The rating that a page states about its title for search engines, as JSON-LD or as marked-up elements. Every part of the
 * page is looked at once: one pattern over all of it can take hours on a page that is made for that.
 */
export function ratingOnPage(html: string): PageRating | null {
  const markedUp: Record<string, string | undefined> = {};
  let scriptEnd = 0;
  for (const { 0: tag, index } of html.matchAll(/<[^<>]*>/g)) {
    if (index < scriptEnd) continue;
    if (/^<script/i.test(tag)) {
      const start = index + tag.length;
      scriptEnd = endOfScript(html, start);
      const rating = /type="application\/ld\+json"/i.test(tag) && ratingIn(html.slice(start, scriptEnd));
      if (rating) return rating;
    }
    const property = tag.match(/itemprop="(\w+)"/i)?.[1];
    if (property) markedUp[property] ??= tag.match(/content="([^"]*)"/i)?.[1];
  }
  return checked(markedUp);
}

function endOfScript(html: string, start: number): number {
  const closing = /<\/script/gi;
  closing.lastIndex = start;
  return closing.exec(html)?.index ?? html.length;
}

function ratingIn(script: string): PageRating | null {
  try {
    const value: unknown = JSON.parse(script);
    const found = (Array.isArray(value) ? value : [value]).find((entry) => fieldsOf(entry).aggregateRating);
    return checked(fieldsOf(fieldsOf(found).aggregateRating));
  } catch {
    return null;
  }
}

function checked({ ratingValue, ratingCount, bestRating }: Fields): PageRating | null {
  const score = (Number(String(ratingValue).replace(",", ".")) * 10) / (Number(bestRating) || 10);
  const votes = Math.trunc(Number(ratingCount));
  if (!(score > 0 && score <= 10)) return null;
  return { score, votes: votes > 0 && votes < 2 ** 31 ? votes : 0 };
}
