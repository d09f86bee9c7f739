/*
 * Sends a film to a simulated DLNA television and steers it from the bar that appears in the
 * application. What the buttons do is read from the television's own state and position, not from
 * the page. Along the way it checks that the bar doesn't shift the page, and that the sheet of
 * controls remains usable on a low, wide screen.
 */
import type { Locator } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { type FakeRenderer, startFakeRenderer } from "../../src/cast/dlna/testing/fake_renderer.ts";
import { inFront, startApp } from "../harness.ts";
import { connectTo, sendTo } from "./television.ts";

/**
 * Kept outside the test so that the television is closed even when an expectation fails halfway.
 */
let television: FakeRenderer | null = null;
afterEach(async () => {
  await television?.close();
  television = null;
});

test("a film goes to a television in the network and is steered from any page; nothing moves when its bar comes", async () => {
  // The process id keeps televisions of test runs going on at the same time apart.
  const name = `TV ${process.pid}`;
  const sink = "http-get:*:video/mp4:*,http-get:*:application/vnd.apple.mpegurl:*";
  // This one refuses to seek until it plays, and it tells the length of the film.
  television = await startFakeRenderer({ name, seekBeforePlay: "refused", tellsDuration: true, sink });
  const app = await startApp({ viewport: { width: 390, height: 844 }, settings: { castProtocols: "dlna" } });
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  const spotlight = inFront(page).locator(".spotlight__row > *").first();
  // Measured before there is a bar and compared once it is shown; an equal box means that nothing
  // was pushed aside.
  const before = await spotlight.boundingBox();

  await connectTo(page, "Transmitir", name);
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await sendTo(page, name);
  await expect.poll(() => television!.state).toBe("PLAYING");

  // Leaves the film's page, so the pause that follows can't come from controls there.
  await page.goBack();
  await page.getByRole("button", { name: "Pausar" }).click();
  await expect.poll(() => television!.state).toBe("PAUSED_PLAYBACK");
  expect(await spotlight.boundingBox()).toEqual(before);

  await page.locator(".cast-mini-bar__open").click();
  const controls = page.getByRole("dialog", { name: "Controles de la transmisión" });
  await controls.getByRole("button", { name: "Adelantar 10 s" }).click();
  await expect.poll(() => television!.position).toBe(10);

  // On a phone held sideways the sheet's head stays in view above what scrolls
  await page.keyboard.press("Escape");
  // The sheet has to be gone first, or the next tap on the bar could meet the closing one.
  await controls.waitFor({ state: "detached" });
  await page.setViewportSize({ width: 667, height: 375 });
  await page.locator(".cast-mini-bar__open").click();
  // Asks the browser what lies at the middle of the control. Something that covers it, or a place
  // outside the window, makes the answer false, which a mere check for visibility would miss.
  const isInView = (control: Locator) =>
    control.evaluate((element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2));
    });
  const [head, pause] = [controls.getByRole("tab", { name: "Controles" }), controls.locator(".cast-controls__play")];
  await expect.poll(async () => [await isInView(head), await isInView(pause)]).toEqual([true, true]);
  // Scrolls the sheet down to its last needed button; only then does it mean something that the
  // head is still in view.
  await controls.getByRole("button", { name: "Detener" }).scrollIntoViewIfNeeded();
  expect(await isInView(head)).toBe(true);
  await controls.getByRole("button", { name: "Detener" }).click();
  await expect.poll(() => television!.state).toBe("STOPPED");
  await controls.waitFor({ state: "detached" });
  // Once the film is stopped the bar has to go as well, not just the sheet.
  await page.locator(".cast-mini-bar").waitFor({ state: "detached" });
  await app.close();
});
