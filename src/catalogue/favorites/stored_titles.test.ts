import { afterEach, beforeEach, expect, test } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { find } from "../../services/registry.ts";
import { episodeAsSeriesItem, progressItemId } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { StoredTitles, withSiteId } from "./stored_titles.ts";

let services: RunningServices;
beforeEach(async () => {
  services = await startServices();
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
  const storedId = progressItemId(episode);
  await find("persistentBox").addHistory({ ...episode, id: storedId });
  const history = new StoredTitles("history");
  await history.read();
  const opened = withSiteId(history.items.value![0]!);
  expect([opened.id, progressItemId(opened), episodeAsSeriesItem(opened).id]).toEqual(["dunes-1x2", storedId, "dunes"]);
});
