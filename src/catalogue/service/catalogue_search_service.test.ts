/*
 * Checks how titles' details are fetched, shared and kept, with the services running against a
 * scripted core. The handler notes each request in `asked` and answers from `known`, so a test
 * decides what can be found by changing that list. Both are set anew before each test.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import {
  publishEngineConfiguration,
  readEngineConfiguration,
} from "../../content_engine/startup/engine_configuration.ts";
import { find } from "../../services/registry.ts";
import { Item, ItemBox, Team, type ToCore } from "../../shared/messages/index.ts";
import type { CatalogueSearchService } from "./catalogue_search_service.ts";

let services: RunningServices;
let service: CatalogueSearchService;
let asked: ToCore["GetDetailsItemReq"][];
let known: Item[];

beforeEach(async () => {
  asked = [];
  known = [details("movie", "A film"), details("tv", "A series")];
  services = await startServices({
    handlers: {
      GetDetailsItemReq(request, connection) {
        asked.push(request);
        // The other kind's title comes first, as it may when a film and a series with one id are asked for together.
        for (const item of known.toSorted((a) => (a.type === request.type ? 1 : -1))) {
          connection.send("GetDetailsItemResp", { item });
        }
        // An empty list still needs one answer, or the request would run into its time limit
        // instead of giving null.
        if (known.length === 0) connection.send("GetDetailsItemResp", { item: null });
      },
    },
  });
  service = find("catalogueSearchService");
  // Requests take their `eeuurr` from this configuration, so it has to be published before a test
  // asks for details.
  publishEngineConfiguration(readEngineConfiguration({ eeuurr: "pass" })!);
});
afterEach(() => services.close());

/**
 * Film and series share the id 7 by default, so that only their kind can tell the answers apart.
 */
const details = (type: "movie" | "tv", title: string, id = 7) => Item.make({ id, type, title });
const entry = (type: ItemBox["type"], idTmdb: number | null = 7) =>
  ItemBox.make({ id: "x", title: "x", type, updatedAt: 0, imageUrl: "", idProvPairsSlug: "{}", idTmdb });

test("details are asked for once for a title; an episode has those of its series", async () => {
  const [film, series, episode] = await Promise.all(
    (["movie", "tv", "episode"] as const).map((type) => service.getTmdbDetails(entry(type))),
  );
  // The episode's key is that of its series, `tv:7:en`, so the third call joins the second one's
  // request: three calls, two requests.
  expect([film!.title, series!.title, episode]).toEqual(["A film", "A series", series]);
  // By now the film's request is over; this call is answered from what was kept, and `asked` stays
  // at two entries.
  await service.getTmdbDetails(entry("movie"));
  expect(asked.map(({ type, language, eeuurr }) => [type, language, eeuurr])).toEqual([
    ["movie", "en", "pass"],
    ["tv", "en", "pass"],
  ]);
  expect(await service.getTmdbDetails(entry("movie", null))).toBeNull();
});

test("a title that was not found is asked for again", async () => {
  known = [];
  expect(await service.getTmdbDetails(entry("movie"))).toBeNull();
  // Null was not kept, so the next call sends a new request and sees the changed list.
  known = [details("movie", "Found")];
  expect((await service.getTmdbDetails(entry("movie")))?.title).toBe("Found");
});

test("what a page adds stays, but never stands in for the details", async () => {
  const team = Team.make({ id: 7, cast: [], crew: [] });
  const addTeam = (item: Item): Item => ({ ...item, team });
  // With nothing kept yet, this leaves only a seed, which doesn't keep `get` from asking. The
  // fetched title then replaces "From the card", while the team is carried over because the answer
  // brings none.
  service.updateTmdbDetails(details("movie", "From the card"), addTeam);
  expect(await service.getTmdbDetails(entry("movie"))).toMatchObject({ title: "A film", team });
});
