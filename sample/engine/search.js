import { itemOf } from "./items.js";
import { askSite } from "./world.js";

/** How often each term was searched, by site. */
const searches = new Map();

export async function searchInSingleSite({ filterTerm, idSite, trackSearch }) {
  const cards = await askSite(idSite, "search", { q: filterTerm });
  const term = filterTerm.trim();
  if (trackSearch && term && cards.length > 0) {
    const counts = searches.get(idSite) ?? new Map();
    counts.set(term, (counts.get(term) ?? 0) + 1);
    searches.set(idSite, counts);
  }
  return cards.map((card) => itemOf(card, idSite));
}

export async function getPopularSearches({ idSite }) {
  const totals = new Map();
  for (const [site, counts] of searches) {
    if (idSite && site !== idSite) continue;
    for (const [term, count] of counts) totals.set(term, (totals.get(term) ?? 0) + count);
  }
  const own = [...totals].sort((a, b) => b[1] - a[1]).map(([term]) => term);
  const usual = await askSite(idSite ?? "Lumora1", "popular");
  return [...new Set([...own, ...usual])].slice(0, 10);
}
