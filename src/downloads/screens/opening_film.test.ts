/*
 * Plays out what can happen while the place of a film is still being found, with a real navigator
 * on a test platform. Each case checks which films got to show and how many pages are left.
 */
import { beforeEach, expect, test } from "vitest";
import { Navigator } from "../../navigation/navigator.ts";
import { createTestPlatform } from "../../platform/testing/index.ts";
import { put, removeAll } from "../../services/registry.ts";
import { openFilm } from "./opening_film.ts";

let navigator: Navigator;
// Empties the registry first, since openFilm looks the navigator up there on each call.
beforeEach(async () => {
  removeAll();
  const device = await createTestPlatform();
  navigator = put("navigator", new Navigator(device.platform.history));
  void navigator.toNamed("/mainlayout");
  await device.close();
});

// After a Back there is still one page: the press gives up the film and doesn't reach the page.
test.each([
  { what: "nothing happens", during: () => {}, shows: true, pages: 1 },
  { what: "the viewer goes back", during: () => navigator.requestBack(), shows: false, pages: 1 },
  { what: "another page opens", during: () => void navigator.toNamed("/details/1"), shows: false, pages: 2 },
])("a film that is found while $what", async ({ during, shows, pages }) => {
  const seen: string[] = [];
  const found = Promise.withResolvers<void>();
  // Not awaited, as it hangs until found resolves.
  const first = openFilm(async (mayShow) => {
    await found.promise;
    if (mayShow()) seen.push("first");
  });
  // Comes back at once without calling its function, so "tapped again" must never be seen.
  await openFilm(async () => seen.push("tapped again"));
  await during();
  found.resolve();
  await first;
  // However the first one ended, the next film must be able to open.
  await openFilm(async (mayShow) => mayShow() && seen.push("next"));
  expect(seen).toEqual(shows ? ["first", "next"] : ["next"]);
  expect(navigator.pages.value).toHaveLength(pages);
});
