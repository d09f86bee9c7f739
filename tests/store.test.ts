/*
 * Checks that values, favourites and progress that a page stores through the host outlast both the
 * host's process and the page. A script built from the page code is run in the browser, writes,
 * and is run again to read after the restart.
 */
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { startApp } from "./harness.ts";
import { buildPageScript } from "./page_script.ts";

/**
 * Types only: the object exists in the browser once the built script has run there, so it can be
 * used only inside `evaluate`.
 */
declare const storePage: typeof import("./pages/store_page.ts");
let script: string;

beforeAll(async () => {
  script = await buildPageScript("store_page.ts", "storePage");
});

test("what a page stores through the box is there for the next page, after the host was killed", async () => {
  const app = await startApp();
  const folder = join(app.dataDir, "support", "box-test");
  expect(app.page.url()).toBe(`${app.host.origin}/`);

  await app.page.evaluate(script);
  const written = await app.page.evaluate(async (folder) => {
    const box = await storePage.openBox(folder);
    await box.set("volume", 2);
    await box.toggleFavorite(false, storePage.film("a", "Añoranza"));
    await box.toggleFavorite(false, storePage.film("b", "Bruma"));
    await box.saveProgress("a", 61, 0.5);
    return [await box.get("volume"), await storePage.favourites()];
  }, folder);
  // The favourite added last comes first.
  expect(written).toEqual([2, ["Bruma", "Añoranza"]]);

  // Killed this way, the host gets no chance to save on its way out, so what was answered must
  // already be kept.
  await app.restartHost("SIGKILL");
  await app.reopenPage();
  // The reopened page has lost the script's global.
  await app.page.evaluate(script);
  const kept = await app.page.evaluate(async (folder) => {
    const box = await storePage.openBox(folder);
    return [await box.get("volume"), await storePage.favourites(), await box.readProgress("a")];
  }, folder);
  expect(kept).toEqual([2, ["Bruma", "Añoranza"], { id: "a", seconds: 61, ratio: 0.5 }]);
  await app.close();
});
