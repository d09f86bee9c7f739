/*
 * Searches one site and suggests terms to search for. Tracked searches that found something are
 * counted by site and term, in a map that lasts as long as the script. The suggestions begin with
 * these terms, the most frequent first, and go on with the site's own popular ones.
 */
import { actAside } from "./application.js";
import { itemOf } from "./items.js";
import { askSite } from "./world.js";

/** Searching for these opens something instead. */
const surprises = ["sorprendeme", "surprise me"];
const notices = ["aviso importante", "important notice"];

/** How often each term was searched, by site. */
const searches = new Map();

export async function searchInSingleSite({ filterTerm, idSite, trackSearch }) {
  const term = filterTerm.trim();
  // Unlike a surprise, this does not return: the search still runs and gives its results.
  if (trackSearch && notices.includes(term.toLowerCase())) actAside("navigate", { route: "/infoAlert" });
  if (trackSearch && surprises.includes(term.toLowerCase())) {
    const all = await askSite(idSite, "list");
    const chosen = itemOf(all[Math.floor(Math.random() * all.length)], idSite);
    actAside("openDetails", { itemBox: chosen });
    return [chosen];
  }
  const cards = await askSite(idSite, "search", { q: filterTerm });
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
  // The set keeps a term's first place, so a counted term is not repeated among the usual ones.
  return [...new Set([...own, ...usual])].slice(0, 10);
}
