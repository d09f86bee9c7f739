/*
 * Tests the search over all sites and the search in one site against a scripted engine. Answers
 * are held back with promises that the tests resolve themselves, so the order of arrival is under
 * their control.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { catalogueSiteFromJson } from "../../shared/items/index.ts";
import { GlobalSearch } from "./global_search.ts";
import { SiteSearch } from "./site_search.ts";

let services: RunningServices;
let engine: ScriptedEngine;
afterEach(() => services.close());

async function start(searchInSingleSite: (args: { idSite: string; filterTerm: string }) => unknown): Promise<void> {
  engine = new ScriptedEngine({ searchInSingleSite });
  services = await startServices({ handlers: engine.handlers });
}

const film = (id: string) => ({ id, title: id, type: "movie" });

test("each site's results show as they come; those that fail can be asked again, silent ones hold up nobody", async () => {
  let isDown = true;
  const slow = Promise.withResolvers<unknown>();
  await start(({ idSite }) => {
    // Never settles, so this site stays in the waiting list for the whole test.
    if (idSite === "silent") return new Promise(() => {});
    if (idSite === "slow") return slow.promise;
    if (idSite === "down" && isDown) throw new Error("503");
    // Three entries become one title: the one without an id is dropped and the repeated one is
    // shown once.
    return idSite === "empty" ? [] : [film(`${idSite}-1`), { title: "unreadable" }, film(`${idSite}-1`)];
  });
  const { sites } = find("appStateController");
  // Either mark makes a torrent site. Both must be skipped, so neither id turns up in any of the
  // lists below.
  const kinds = { seeds: { catalogType: "torrent" }, marked: { isTorrent: true } } as Record<string, object>;
  for (const id of ["silent", "slow", "seeds", "down", "empty", "quick", "marked"]) {
    sites.set(id, catalogueSiteFromJson({ id, ...kinds[id] }));
  }
  const search = new GlobalSearch();
  // Gives three lists: the titles found by site, the sites still waiting and those that failed.
  const lines = () => {
    const { results, waiting, failed } = search.state.value!;
    const found = results.map(({ site, items }) => `${site.id}: ${items.map(({ id }) => id)}`);
    return [found, waiting.map(({ id }) => id), failed.map(({ id }) => id)];
  };
  void search.search(" Añoranza ");
  // "empty" has answered without titles, so it is in none of the lists.
  await vi.waitFor(() => expect(lines()).toEqual([["quick: quick-1"], ["silent", "slow"], ["down"]]));
  // The text is trimmed and loses its accents on the way: "ñ" arrives as "n".
  expect(engine.calls[0]!.args).toEqual({ filterTerm: "Anoranza", idSite: "silent", trackSearch: false });

  slow.resolve([film("s")]);
  isDown = false;
  // A retry must not cancel the searches still running, so "slow" can deliver alongside "down".
  // Which comes first isn't fixed, hence the sorted comparison below.
  void search.retryFailed();
  await vi.waitFor(() => expect(lines()).toEqual([expect.any(Array), ["silent"], []]));
  expect(search.state.value!.results.map(({ site }) => site.id).toSorted()).toEqual(["down", "quick", "slow"]);
  // Cancels the wait for "silent", which would otherwise run on after the test.
  search.clear();
});

test("in one site the newest search counts, and no answer is no empty result", async () => {
  const first = Promise.withResolvers<unknown>();
  // "broken" has no entry and gets null, which means no answer, unlike the empty list for
  // "nothing".
  await start(({ filterTerm }) => ({ first: first.promise, second: [film("b")], nothing: [] })[filterTerm] ?? null);
  find("appStateController").setCurrentSite(catalogueSiteFromJson({ id: "site" }));
  const search = new SiteSearch();
  const superseded = search.search("first");
  await search.search("second");
  first.resolve([film("a")]);
  // Waits until the older search has handled its late answer; only then does the check prove that
  // the newer result stayed.
  await superseded;
  expect(search.state.value).toMatchObject({ kind: "found", items: [film("b")] });
  await search.search("nothing");
  expect(search.state.value).toEqual({ kind: "found", items: [] });
  await search.search("broken");
  expect(search.state.value).toEqual({ kind: "failed" });
});
