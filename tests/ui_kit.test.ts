/*
 * Shows parts of the interface in the gallery, served by a Vite development server, and works them
 * in Chromium without the whole application. One server and one browser serve all the tests, while
 * openGallery gives a test its own page, which the test closes. Some tests import source modules
 * inside the page by their path on the server. That reaches dialogs and services directly, and it
 * works only because the server hands out single modules instead of a bundle.
 */
import { resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { createServer, type ViteDevServer } from "vite";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { expectFocus, focusedKey, press } from "./remote_control.ts";

let server: ViteDevServer;
let browser: Browser;

beforeAll(async () => {
  const configFile = resolve(import.meta.dirname, "../vite.config.ts");
  const root = resolve(import.meta.dirname, "../src");
  // Port 0 takes any free port, so runs side by side don't collide. Without watching and hot
  // reload, a source file saved during a run can't reload a page in the middle of a test.
  server = await createServer({ configFile, root, logLevel: "error", server: { port: 0, hmr: false, watch: null } });
  await server.listen();
  browser = await chromium.launch({ executablePath: inject("browserPath") });
});
afterAll(async () => {
  // Either variable is still unset when beforeAll failed early; the question marks let the other
  // one be closed all the same.
  await browser?.close();
  await server?.close();
});

async function openGallery(part: string, tv = false): Promise<Page> {
  const viewport = tv ? { width: 1920, height: 1080 } : { width: 1280, height: 800 };
  const page = await browser.newPage({ viewport });
  // The addresses are known only once the server listens, which beforeAll has waited for. This one
  // ends in a slash, so the path follows without one.
  const address = server.resolvedUrls!.local[0];
  await page.goto(`${address}ui_kit/gallery/index.html?part=${part}${tv ? "&tv=1" : ""}`);
  // The first button is the sign that the gallery has been drawn; the load of the page alone does
  // not tell that.
  await page.waitForSelector("button");
  return page;
}

test("one press of a tile is one run, whatever the key and however long it is held", async () => {
  const page = await openGallery("controls", true);
  const tile = page.locator("[data-key=tile-native]");
  await tile.click();
  for (const key of ["Enter", "Tab", "Space"]) await page.keyboard.press(key);
  // Five times down without an up is one held key: one press and four repeats.
  for (let repeat = 0; repeat < 5; repeat++) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await tile.dispatchEvent("keydown", { key: "Select", bubbles: true });
  // One click, three keys, one held key and one Select make 6. A repeat that counted would give
  // more.
  await expect.poll(() => tile.textContent()).toBe("native 6");
  expect(await focusedKey(page)).toBe("tile-native");
  // Tab forward has just run the tile, but Shift+Tab still moves the focus and runs nothing.
  await page.keyboard.press("Shift+Tab");
  expect(await focusedKey(page)).toBe("tile-auto");
  await page.close();
});

test("with a keyboard Tab leads on from a tile", async () => {
  const page = await openGallery("controls");
  const tile = page.locator("[data-key=tile-auto]");
  const text = await tile.textContent();
  await tile.focus();
  await page.keyboard.press("Tab");
  expect(await focusedKey(page)).toBe("tile-native");
  // The same text as before means that Tab only moved on, unlike on a TV, where it runs the tile.
  expect(await tile.textContent()).toBe(text);
  await page.close();
});

test("a dialog keeps the focus, follows the language and gives the focus back", async () => {
  const page = await openGallery("controls");
  await page.locator("[data-key=confirm]").focus();
  await page.keyboard.press("Enter");
  const dialog = page.getByRole("dialog", { name: "Confirmar" });
  await dialog.waitFor();
  for (const key of ["ArrowUp", "ArrowLeft", "ArrowDown", "Tab", "Tab", "Tab"]) {
    await page.keyboard.press(key);
    // Checked after each key, since a focus that left the dialog and came back would go unnoticed
    // at the end.
    expect(await dialog.evaluate((element) => element.contains(document.activeElement))).toBe(true);
  }
  // Passed as a string, so the import is left to the page, which resolves the path against the
  // server.
  await page.evaluate(`import("/services/registry.ts").then(({ find }) => find("themeService").setAppLocale("en"))`);
  // The dialog was opened in Spanish. Finding it by its English name shows that an open dialog
  // changes its language too.
  await page.getByRole("dialog", { name: "Confirm" }).getByRole("button", { name: "Cancel" }).click();
  await expect.poll(() => page.locator("[role=dialog]").count()).toBe(0);
  expect(await focusedKey(page)).toBe("confirm");
  await page.close();
});

test("a confirmation runs once for two taps and stays open until it is closed", async () => {
  const page = await openGallery("controls");
  // onConfirm counts a run and then stays pending until the test calls window.end, so the test
  // decides how long a run lasts.
  await page.evaluate(`import("/ui_kit/index.ts").then(({ showConfirmDialog }) => {
    window.runs = 0;
    const onConfirm = () => new Promise((end) => Object.assign(window, { runs: window.runs + 1, end }));
    showConfirmDialog({ isTv: false, message: "?", confirmLabel: "Borrar", onConfirm });
  })`);
  const confirm = page.getByRole("button", { name: "Borrar" });
  // The second click comes while the first run is still pending, and must not start another.
  await confirm.dblclick();
  const runs = () => page.evaluate("window.runs");
  expect(await runs()).toBe(1);
  await page.evaluate("window.end()");
  await confirm.click();
  // With the first run ended, a click counts again, which makes 2, and the dialog is still there
  // after it.
  expect([await runs(), await confirm.isVisible()]).toEqual([2, true]);
  await page.close();
});

test("ten thousand titles: few elements, and the focus keeps its place", async () => {
  const page = await openGallery("grid", true);
  const elements = () => page.evaluate(() => document.querySelectorAll("*").length);
  for (let press = 0; press < 14; press++) await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowRight");
  const title = await focusedKey(page);
  expect(title).toMatch(/^sample-\d\d/);
  expect(await elements()).toBeLessThan(600);
  await page.locator(".media-grid__scroller").evaluate((list) => list.scrollTo(0, 200_000));
  await expect.poll(() => page.locator("[data-key^=sample-4]").count()).toBeGreaterThan(3);
  expect(await elements()).toBeLessThan(600);
  // The card with the focus is now far out of view. If the list dropped it from the document, the
  // browser would give the focus up.
  expect(await focusedKey(page)).toBe(title);

  // A click from script leaves the focus where it is, while a real one could move it to the tab
  // and spoil what is measured.
  const tab = (index: number) =>
    page
      .getByRole("tab")
      .nth(index)
      .evaluate((element: HTMLElement) => element.click());
  await page.keyboard.press("ArrowUp");
  const last = await focusedKey(page);
  await tab(0);
  await page.locator("[data-key=confirm]").waitFor();
  await tab(2);
  // The grid was left for the controls and opened again, so the focus has to be found anew by its
  // key.
  await expect.poll(() => focusedKey(page)).toBe(last);
  await page.close();
});

test("ten thousand lines of a film: the one that is heard has the focus, and a held key reaches the others", async () => {
  const page = await openGallery("controls", true);
  await page.evaluate(`import("/@fs${resolve(import.meta.dirname, "pages/cue_list_page.tsx")}").then(({ chooseLine }) => {
    chooseLine().then((time) => (window.chosen = time));
  })`);
  await expectFocus(page, "subtitle-line-20");
  for (let presses = 0; presses < 20; presses++) await page.keyboard.press("ArrowDown");
  await expectFocus(page, "subtitle-line-40");
  expect(await page.locator("[data-key^=subtitle-line]").count()).toBeLessThan(20);
  await page.keyboard.press("Enter");
  await expect.poll(() => page.evaluate("window.chosen")).toBe(200_000);
  await page.close();
});

test("a folder that is opened with a key has the focus on its first entry", async () => {
  const page = await openGallery("controls", true);
  // The call answers any path with two folders: no path gives "/a" and "/b", and "/b" gives "/ba"
  // and "/bb". After Down and Enter the first entry is therefore "/ba".
  await page.evaluate(`import("/browser_platform/folder_chooser.tsx").then(({ choosePath }) => {
    const entriesOf = (path) => ["a", "b"].map((name) => ({ path: path + name, name: path + name, isFolder: true }));
    const call = async (channel, method, { path }) => ({ path, parent: null, canChoose: true, entries: entriesOf(path ?? "/") });
    void choosePath({ call }, { title: "?", show: "folders" });
  })`);
  const focused = () => page.evaluate(() => document.activeElement!.textContent);
  await expect.poll(focused).toBe("/a");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect.poll(focused).toBe("/ba");
  await page.close();
});

/** Ends when the element with the focus no longer moves. */
async function atRest(): Promise<void> {
  const place = () => document.activeElement!.getBoundingClientRect().left;
  // NaN equals nothing, so the loop body runs at least once. After that it ends when the left edge
  // is the same three frames later.
  for (let last = Number.NaN; last !== place(); ) {
    last = place();
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  }
}

test("rows remember their card, and a card that goes away leaves the focus to its neighbour", async () => {
  const page = await openGallery("pictures", true);
  const trending = page.locator("[data-key=trending] [data-key=sample-0]");
  await trending.focus();
  // Up from serie-1x1 must lead to sample-3, the card that was left, and not to whichever card
  // lies above.
  for (const [key, arrivesAt] of [
    ["ArrowRight", "sample-1"],
    ["ArrowRight", "sample-2"],
    ["ArrowRight", "sample-3"],
    ["ArrowDown", "serie-1x2"],
    ["ArrowLeft", "serie-1x1"],
    ["ArrowUp", "sample-3"],
  ] as const) {
    // What lies below is another card while the row still moves.
    await page.evaluate(atRest);
    await press(page, key, arrivesAt);
  }
  // The loop ended on sample-3, so that card is the one removed and sample-4 is its neighbour.
  await page.evaluate(() => document.activeElement!.remove());
  await expect.poll(() => focusedKey(page)).toBe("sample-4");
  await page.close();
});

test("from a control that floats over the edge of a row, the way leads into that row", async () => {
  const page = await openGallery("controls");
  await page.evaluate(() => {
    const at = (box: string) => `style="position: fixed; box-sizing: border-box; ${box}"`;
    // In a window of 1280 by 800 the card spans 880 to 1180 across and 400 to 700 down, the
    // floating button 1110 to 1260 and 660 to 760. They overlap, so the card lies neither wholly
    // above nor wholly to the left, while the tab in the corner does both.
    document.body.innerHTML = `
      <main data-focus-group="last" ${at("inset: 0")}>
        <button data-key="tab" ${at("inset: 0 auto auto 0")}></button>
        <div data-focus-group="last" ${at("inset: 400px 0 auto; height: 300px")}>
          <button data-key="card" ${at("right: 100px; top: 400px; width: 300px; height: 300px")}></button>
        </div>
      </main>
      <button data-key="floating" ${at("right: 20px; top: 660px; width: 150px; height: 100px")}></button>`;
  });
  for (const key of ["ArrowUp", "ArrowLeft"]) {
    await page.locator("[data-key=floating]").focus();
    await press(page, key, "card");
  }
  await page.close();
});

test("a page that still loads has the focus beside its list, then in it; never in the menu, nor against the viewer", async () => {
  const page = await openGallery("controls", true);
  const load = (view: string) =>
    page.evaluate((view) => {
      const card = '<button data-key="card"></button>';
      document.querySelector(`#${view} [data-autofocus]`)!.innerHTML = card;
    }, view);
  // In the first case nobody presses a key and the focus goes on to the loaded card; in the second
  // the viewer has moved, and loading must not take the focus away.
  for (const [view, afterLoading] of [
    ["waits", "card"],
    ["moves", "next site"],
  ] as const) {
    await page.evaluate(`import("/ui_kit/focus/focus_place.ts").then(({ followFocusPlace }) => {
      const view = document.createElement("div");
      view.id = "${view}";
      view.innerHTML =
        '<nav><button data-key="menu"></button></nav>' +
        '<button data-key="site"></button><button data-key="next site"></button><div data-autofocus></div>';
      document.body.replaceChildren(view);
      followFocusPlace(view, view.id);
    })`);
    await expectFocus(page, "site");
    if (view === "moves") await press(page, "ArrowRight", "next site");
    await load(view);
    // A fixed wait, because in the second case nothing may happen: a poll would succeed at once,
    // before a late change of focus.
    await page.waitForTimeout(300);
    expect(await focusedKey(page)).toBe(afterLoading);
  }
  await page.close();
});
