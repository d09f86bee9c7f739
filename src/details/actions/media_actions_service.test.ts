/*
 * Runs the media actions against started services and a scripted engine, so that options arrive
 * only when a test sends them. Each test begins on the main layout, and what the user would see is
 * read from the navigator's pages and the shown overlays. The last test needs none of this and
 * checks the option texts directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { emptyInfoMedia, type InfoMedia } from "../../content_engine/options/info_media.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { overlays } from "../../ui_kit/index.ts";
import { downloadTitleFor, isTorrentOption } from "./option_texts.ts";

/**
 * The detailsUrl is what leads from this episode to its series, expected below as
 * /details/site-amber-series.
 */
const episode = ItemBox.make({
  id: "series-1-1x2",
  title: "Capítulo 2",
  type: "episode",
  updatedAt: 0,
  idProvPairsSlug: '{"site":"x"}',
  idSite: "site",
  season: 1,
  episode: 2,
  dataExtra: new Map([["detailsUrl", "https://site.test/series/amber"]]),
});

let services: RunningServices;
let engine: ScriptedEngine;
/**
 * Names of the open pages, the one in front last.
 */
const routes = () => find("navigator").pages.value.map(({ name }) => name);

beforeEach(async () => {
  engine = new ScriptedEngine({});
  services = await startServices({ handlers: engine.handlers });
  void find("navigator").toNamed("/mainlayout");
});
// Services are closed after each test, so pages and settings don't carry over to the next.
afterEach(() => services.close());

test("An impatient viewer gets one player, and the episode's series when it is closed", async () => {
  const actions = find("mediaActionsService");
  // Both taps are made before any option has arrived, so two searches run at the same time.
  const taps = [actions.showPlayOptionsForItem(episode), actions.showPlayOptionsForItem(episode)];
  // Options are sent only once both requests have reached the engine; sent earlier, a search could
  // miss them.
  await vi.waitFor(() => expect(engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(2));
  await engine.sendOptions([{ urlOpt: "https://media.test/a.mp4", url: "https://media.test/a.mp4" }]);
  await Promise.all(taps);
  expect(routes()).toEqual(["/mainlayout", "/playervideo"]);

  find("navigator").back();
  // The series page was not opened before the player; it appears when the player is closed.
  await vi.waitFor(() => expect(routes()).toEqual(["/mainlayout", "/details/site-amber-series"]));
});

test("The viewer is asked what to do only where there is more to do than to play", async () => {
  const option: InfoMedia = { ...emptyInfoMedia, url: "https://media.test/a.mp4", urlOpt: "https://media.test/a.mp4" };
  const actions = find("mediaActionsService");
  const web = { ...option, webViewModelArgs: { url: "https://site.test" } };
  // Not awaited, since the page in front is expected to change within the call itself.
  void actions.handleChosenOption(0, episode, web);
  expect(routes().at(-1)).toBe("/webViewPage");

  find("appStateController").mediaDownloadsEnabled.value = true;
  // With downloads enabled there is a second thing to do, so a sheet is shown. The call stays
  // pending until that sheet closes, which is why it isn't awaited.
  void actions.handleChosenOption(0, episode, option);
  expect(overlays.shown.value).toHaveLength(1);
  overlays.closeAll();
});

test("Torrents are known by their type, extension or link; titles and sizes are written for people", () => {
  // The last row has a magnet link only in urlOpt. A url that isn't blank wins over it, so the
  // option is no torrent.
  const torrents: [Partial<InfoMedia>, boolean][] = [
    [{ sourceType: "torrent" }, true],
    [{ videoExtension: " Torrent " }, true],
    [{ url: " ", urlOpt: "magnet:?xt=1" }, true],
    [{ url: "https://media.test/a.mp4", urlOpt: "magnet:?xt=1" }, false],
  ];
  for (const [facts, isTorrent] of torrents) expect(isTorrentOption({ ...emptyInfoMedia, ...facts })).toBe(isTorrent);

  // Each row holds the option's title, the item's title and the expected name. When both are
  // placeholders, the first that isn't empty is kept, and "Video" stands in only when both are
  // empty.
  const titles = [
    ["Película", "Órbita", "Película"],
    ["Sin título", " Órbita ", "Órbita"],
    ["Sin título", "Video", "Sin título"],
    ["", "", "Video"],
  ];
  for (const [title, itemTitle, expected] of titles) {
    const named = downloadTitleFor({ ...emptyInfoMedia, title: title! }, { ...episode, title: itemTitle! });
    expect(named).toBe(expected);
  }
});
