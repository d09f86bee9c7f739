/*
 * Runs HomeController against a scripted engine and compares what the page would show, written as
 * short lines, with what is expected. Each test starts with openHome, which sets up the engine,
 * the services and the controller that the helpers share through module variables. From there the
 * tests drive filters, further pages, site changes and reloads through the controller's sections,
 * and count or inspect the engine's calls.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { catalogueSiteFromJson } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { currentSnackBar } from "../../ui_kit/overlays/messages.ts";
import type { ShownPage } from "../sections/sections_controller.ts";
import { HomeController } from "./home_controller.ts";

interface Asked {
  readonly idSite: string;
  readonly dataMain: { readonly startPage: number | null; readonly sections: readonly unknown[] };
  readonly filterItemSelected?: { readonly value: unknown } | null;
}
type Answer = (args: Asked) => unknown;

let services: RunningServices;
let engine: ScriptedEngine;
let home: HomeController;

// The controller goes first, while the services that it listens to are still open.
afterEach(async () => {
  home.dispose();
  await services.close();
});

/**
 * The order matters: the controller looks up appStateController as it is built, so the services
 * must run by then. The site is chosen last, and the controller's own effect reacts by asking for
 * it.
 */
async function openHome(getDataMain: Answer, getSectionsDatamain: Answer = () => null): Promise<void> {
  engine = new ScriptedEngine({ getDataMain, getSectionsDatamain });
  services = await startServices({ handlers: engine.handlers });
  home = new HomeController();
  chooseSite("first");
}

const chooseSite = (id: string) => find("appStateController").setCurrentSite(catalogueSiteFromJson({ id }));
const films = (...ids: string[]) => ids.map((id) => ({ id, title: id, type: "movie" }));
const row = (name: string, ...ids: string[]) => ({ name, items: films(...ids) });
/**
 * The kind of section that filters and further pages change in these tests; a plain row stays as
 * it is.
 */
const grid = (...ids: string[]) => ({ ...row("All", ...ids), isGrid: true, isFilterable: true });

/** The page as lines such as "All: a b". */
function shown(): string[] | string {
  // A state without sections comes back as its bare kind, such as "loading", so one comparison
  // covers both cases.
  const state = home.sections.state.value;
  if (state.kind !== "shown") return state.kind;
  return state.sections.map(({ section, items, isLoading }) => {
    // Items come either as a plain list or in a holder with a value.
    const titles: readonly ItemBox[] = "value" in items ? items.value : items;
    return `${section.name}: ${isLoading ? "…" : titles.map(({ id }) => id).join(" ")}`;
  });
}
/**
 * The cast holds only after shown() has given lines, so wait for those first.
 */
const page = () => home.sections.state.value as ShownPage;

test("late sections keep the page's filters; a filter changes only the sections that it applies to", async () => {
  const filters = [
    { label: "All", value: null },
    { label: "Action", value: "28" },
    { label: "Broken", value: "broken" },
  ];
  // The first answer has no sections, only the late-load mark and the page's genres and filters.
  // The sections come from the second handler.
  await openHome(
    () => ({ isLateLoad: true, genres: ["Drama"], filtersGroup: [{ label: "Empty" }, { label: "Show", filters }] }),
    ({ filterItemSelected }) => {
      // A section without a name can't be read, so this answer counts as a failure. The value 28
      // below is a number although the filter was written as "28", while "broken" arrives as text.
      if (filterItemSelected?.value === "broken") return { sections: [{ title: "a section without a name" }] };
      return { sections: filterItemSelected?.value === 28 ? [grid("d")] : [row("New", "a", "b"), grid("b", "c", "b")] };
    },
  );
  await vi.waitFor(() => expect(shown()).toEqual(["New: a b", "All: b c"]));
  expect(page().page.genres).toEqual(["Drama"]);
  // Index 1 is the group "Show": the group without filters keeps its place at 0.
  const [all, action, broken] = page().page.filtersGroup![1]!.filters;
  expect(page().filter).toBe(all);

  const change = home.sections.chooseFilter(action!);
  // Compared before the change is awaited: the new filter is marked at once and only the
  // filterable grid is loading.
  expect([shown(), page().filter]).toEqual([["New: a b", "All: …"], action]);
  await change;
  expect(shown()).toEqual(["New: a b", "All: d"]);

  await home.sections.chooseFilter(broken!);
  // A failed choice puts back the filter and the titles from before it.
  expect([shown(), page().filter]).toEqual([["New: a b", "All: d"], action]);
  expect(currentSnackBar.value?.options.text).toBe("The site didn't answer.");
  await home.sections.chooseFilter(all!);
  // A choice that works takes the message of the failed one away.
  expect(currentSnackBar.value).toBeNull();
  // Behind another page the same failure must stay silent.
  home.sections.setInFront(false);
  await home.sections.chooseFilter(broken!);
  expect(currentSnackBar.value).toBeNull();
});

test("further pages go behind the last section until nothing new comes; a failed one can be asked for again", async () => {
  let isDown = true;
  // Page 2 brings only c as new, page 3 brings d, and page 4 repeats known titles, which ends the
  // paging.
  const pages: Record<number, string[]> = { 2: ["b", "c"], 3: ["d"], 4: ["d", "a"] };
  await openHome(
    () => ({ startPage: 2, sections: [row("New", "x"), grid("a", "b")] }),
    ({ dataMain }) => {
      if (isDown && dataMain.startPage === 3) throw new Error("503");
      return { sections: [grid(...pages[dataMain.startPage!]!)] };
    },
  );
  await vi.waitFor(() => expect(shown()).toEqual(["New: x", "All: a b"]));
  const { paged } = page();
  await paged.loadNext();
  await paged.loadNext();
  // The first call added c from page 2; the second failed on page 3 and kept what was there.
  expect([shown(), paged.state.value]).toEqual([["New: x", "All: a b c"], "failed"]);
  isDown = false;
  // More turns than needed: page 3 is asked for again, page 4 brings nothing new, and the last two
  // turns must not reach the engine.
  for (let turn = 0; turn < 4; turn++) await paged.loadNext();
  expect([shown(), paged.state.value]).toEqual([["New: x", "All: a b c d"], "finished"]);
  // The first call fetched the page itself, so it is skipped.
  const asked = engine.calls.slice(1).map(({ args }) => (args as Asked).dataMain);
  expect(asked.map(({ startPage }) => startPage)).toEqual([2, 3, 3, 4]);
  // Even the request for page 4 carries the grid as the first answer gave it, with a and b but not
  // c and d.
  expect(asked.at(-1)!.sections).toMatchObject([{ name: "New" }, { items: films("a", "b") }]);
});

test("late sections and a chosen filter are asked for from their first page on", async () => {
  const first = { label: "All", value: null };
  const second = { label: "Action", value: "28" };
  // startPage 2 names the next page, so it must not be used for the late sections or for a fresh
  // filter. Both have to show "page 1" before loadNext asks for page 2.
  await openHome(
    () => ({ isLateLoad: true, startPage: 2, filtersGroup: [{ label: "Show", filters: [first, second] }] }),
    ({ dataMain }) => ({ sections: [grid(`page ${dataMain.startPage ?? 1}`)] }),
  );
  await vi.waitFor(() => expect(shown()).toEqual(["All: page 1"]));
  await home.sections.chooseFilter(page().page.filtersGroup![0]!.filters[1]!);
  expect(shown()).toEqual(["All: page 1"]);
  await page().paged.loadNext();
  expect(shown()).toEqual(["All: page 1 page 2"]);
});

test("the site chosen last shows, also when the one before answers later", async () => {
  const first = Promise.withResolvers<unknown>();
  await openHome(({ idSite }) => (idSite === "first" ? first.promise : { sections: [row(idSite, "b")] }));
  // The first site must have been asked before the second is chosen, or there would be no late
  // answer to test.
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  chooseSite("second");
  await vi.waitFor(() => expect(shown()).toEqual(["second: b"]));
  first.resolve({ sections: [row("first", "a")] });
  // Gives the late answer time to do damage; without the pause the check would pass too early.
  await new Promise((later) => setTimeout(later, 20));
  expect(shown()).toEqual(["second: b"]);
});

test("a reload that brings nothing leaves the page as it is; a site that brings nothing says so", async () => {
  let answer: unknown = { sections: [row("New", "a")] };
  await openHome(() => answer);
  await vi.waitFor(() => expect(shown()).toEqual(["New: a"]));
  // The same site, published again.
  chooseSite("first");
  // The controller compares site ids, so publishing an equal one asks for nothing.
  expect(engine.calls).toHaveLength(1);

  answer = null;
  const { homeReloadRequested } = find("appStateController");
  homeReloadRequested.value = true;
  // The effect runs within the assignment: the request flag is already reset and the refresh has
  // begun.
  expect([homeReloadRequested.value, home.sections.isRefreshing.value]).toEqual([false, true]);
  await vi.waitFor(() => expect(home.sections.isRefreshing.value).toBe(false));
  expect([engine.calls.length, shown()]).toEqual([2, ["New: a"]]);

  chooseSite("second");
  // Another site has no titles to keep, so the old ones make way for loading and then for the
  // failure.
  expect(shown()).toBe("loading");
  await vi.waitFor(() => expect(shown()).toBe("failed"));
  answer = { sections: [row("New", "b")] };
  await home.sections.reload();
  expect(shown()).toEqual(["New: b"]);
});
