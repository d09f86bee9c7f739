import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import {
  publishEngineConfiguration,
  readEngineConfiguration,
} from "../../content_engine/startup/engine_configuration.ts";
import { find } from "../../services/registry.ts";
import { episodeAsSeriesItem, progressItemId } from "../../shared/items/index.ts";
import { Item, ItemBox } from "../../shared/messages/index.ts";
import { PresentNames } from "./present_names.ts";
import { StoredTitles, withSiteId } from "./stored_titles.ts";
import { noteLanguageOfStart } from "./title_language.ts";

/** The service no longer knows it. */
const goneId = 404;
let services: RunningServices;
beforeEach(async () => {
  services = await startServices({
    handlers: {
      GetDetailsItemReq({ type, tmdbId, language }, connection) {
        const item = Item.make({ id: tmdbId, type, title: `${type} in ${language}`, posterPath: `/${language}.jpg` });
        // The title and poster carry the type and language asked for, so the expected values show
        // which question was sent.
        connection.send("GetDetailsItemResp", { item: tmdbId === goneId ? null : item });
      },
    },
  });
});
afterEach(() => services.close());

test("an episode from the history finds its series and its progress", async () => {
  const episode = ItemBox.make({
    id: "dunes-1x2",
    title: "Second",
    type: "episode",
    season: 1,
    episode: 2,
    updatedAt: 1,
    imageUrl: "",
    idProvPairsSlug: "{}",
  });
  // The history keeps the episode under its progress id. Once opened it has the site's id again,
  // and the same progress id must still come out of it.
  const storedId = progressItemId(episode);
  await find("persistentBox").addHistory({ ...episode, id: storedId });
  const history = new StoredTitles("history");
  await history.read();
  const opened = withSiteId(history.items.value![0]!);
  expect([opened.id, progressItemId(opened), episodeAsSeriesItem(opened).id]).toEqual(["dunes-1x2", storedId, "dunes"]);
});

test("after a change of language stored titles are called as in the new one", async () => {
  const title = (id: string, type: "movie" | "episode", idTmdb: number | null) =>
    ItemBox.make({ id, title: id, type, idTmdb, posterPath: "/old.jpg", updatedAt: 1, idProvPairsSlug: "{}" });
  const stored = [
    title("Gone", "movie", goneId),
    title("Película", "movie", 1),
    title("Capítulo", "episode", 1),
    title("Unknown", "movie", null),
  ];
  const names = new PresentNames();
  const shown = names.of(signal(stored));
  // Plays the start of the application in a language: the locale has to be set first, because
  // noteLanguageOfStart reads it.
  const start = (language: string) => {
    find("themeService").setAppLocale(language, false);
    return noteLanguageOfStart();
  };
  // Twice the same language is no change, so the lookup ends before it asks and the stored items
  // come back equal.
  await start("es");
  await start("es");
  await names.lookUp(stored);
  expect(shown.value).toEqual(stored);

  // Now the last language noted is "es", which sets the lasting mark that names may be looked up.
  await start("en");
  publishEngineConfiguration(readEngineConfiguration({ eeuurr: "" })!);
  // The one that is gone keeps its question open, which holds up no other.
  void names.lookUp(stored);
  // Polled because the lookup isn't awaited. The episode is asked for as "tv", and the entry
  // without a TMDB id keeps its name.
  await expect
    .poll(() => shown.value?.map((item) => [item.title, item.posterPath]))
    .toEqual([
      ["Gone", "/old.jpg"],
      ["movie in en", "/en.jpg"],
      ["tv in en", "/en.jpg"],
      ["Unknown", "/old.jpg"],
    ]);
});
