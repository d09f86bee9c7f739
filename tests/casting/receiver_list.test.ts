/*
 * Checks that a list of televisions which grows while it is open doesn't redirect a tap. The place
 * of the first row is noted, a second television joins, and the click goes to the noted place; the
 * first one must be connected.
 */
import { afterEach, expect, test } from "vitest";
import { startApp } from "../harness.ts";
import { startTelevision, type Television } from "./television.ts";

const televisions: Television[] = [];
afterEach(() => {
  // The splice empties the list as it hands the televisions over, so none is turned off again
  // after a later test.
  for (const television of televisions.splice(0)) television.turnOff();
});

test("a tap connects the television that stood there when the finger set out, whatever was found meanwhile", async () => {
  const app = await startApp({ settings: { castProtocols: "googleCast" }, viewport: { width: 390, height: 844 } });
  const { page } = app;
  const rowOf = (name: string) => page.getByRole("button", { name: new RegExp(name) });
  await page.getByRole("button", { name: "Omitir" }).click();
  const [first, second] = ["First", "Second"].map((name) => `${name} ${process.pid}`) as [string, string];
  televisions.push(await startTelevision(page, first));
  await page.getByRole("button", { name: "Google Cast" }).click();
  // The list slides in
  await rowOf(first).click({ trial: true });
  const place = await rowOf(first).boundingBox();
  televisions.push(await startTelevision(page, second));
  // The second row has to be there before the click, or the test would pass without a changed
  // list.
  await rowOf(second).waitFor();
  // Clicks the bare point. A click through the locator would look for the row again and follow it
  // if it had moved.
  await page.mouse.click(place!.x + place!.width / 2, place!.y + place!.height / 2);
  await page.getByRole("button", { name: "Entendido" }).click();
  await page.getByRole("button", { name: new RegExp(`Google Cast · .*${first}`) }).waitFor();
  expect(app.errors).toEqual([]);
  await app.close();
});
