import { type Fields, fieldsOf } from "../tmdb/fields.ts";

export interface PageRating {
  /** 0 to 10. */
  readonly score: number;
  readonly votes: number;
}

/** The rating that a page states about its title for search engines, as JSON-LD or as marked-up elements. */
export function ratingOnPage(html: string): PageRating | null {
  for (const [, script] of html.matchAll(/<script[^>]*type="application\/ld\+json"[^>]*>([\s\S]*?)<\/script>/gi)) {
    const rating = ratingIn(script!);
    if (rating) return rating;
  }
  return checked({
    ratingValue: markedUp(html, "ratingValue"),
    ratingCount: markedUp(html, "ratingCount"),
    bestRating: markedUp(html, "bestRating"),
  });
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

function markedUp(html: string, name: string): string | undefined {
  const element = html.match(new RegExp(`<[^>]*itemprop="${name}"[^>]*>`, "i"))?.[0];
  return element?.match(/content="([^"]*)"/i)?.[1];
}

function checked({ ratingValue, ratingCount, bestRating }: Fields): PageRating | null {
  const score = (Number(String(ratingValue).replace(",", ".")) * 10) / (Number(bestRating) || 10);
  const votes = Math.trunc(Number(ratingCount));
  if (!(score > 0 && score <= 10)) return null;
  return { score, votes: votes > 0 && votes < 2 ** 31 ? votes : 0 };
}
