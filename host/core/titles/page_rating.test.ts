/*
 * Checks which rating ratingOnPage takes from small made-up pages, and that huge malformed ones
 * give null.
 */
import { expect, test } from "vitest";
import { ratingOnPage } from "./page_rating.ts";

/**
 * 3.4 out of 5 becomes 3.4 * 10 / 5 = 6.8.
 */
const stated = '{"aggregateRating": {"ratingValue": "3,4", "ratingCount": 12, "bestRating": 5}}';
const script = (content: string) => `<SCRIPT data-a type="application/ld+json">${content}</SCRIPT>`;
const elements = '<p><meta itemprop="ratingValue" content="7"><meta content="5" itemprop="ratingCount"></p>';

// In the first page JSON-LD wins, although the elements come before it.
test.each([
  ["JSON-LD", `<script>if (a < b) c()</script>${script("{")}${elements}${script(stated)}`, { score: 6.8, votes: 12 }],
  ["elements", `<h1>A > B</h1>${script('{"name": "A"}')}${elements}`, { score: 7, votes: 5 }],
  ["no rating", "<p>Nothing", null],
  ["a page of open tags", "<".repeat(1e6) + "<script type=".repeat(1e5), null],
  ["a page of open scripts", script("").slice(0, -9).repeat(5e4), null],
])("%s", (_, html, rating) => {
  expect(ratingOnPage(html)).toEqual(rating);
});
