/*
 * Runs the link job against a local web service and checks the address it answers with. Each case
 * lays its known ids over a film that has none, so that only the named ids can lead to a page.
 */
import { afterEach, expect, test } from "vitest";
import type { ExternalLinkQuery } from "../../../src/shared/messages/index.ts";
import { jobClient } from "../testing/job_client.ts";
import { webService } from "../testing/web_service.ts";
import { createLinks } from "./index.ts";

const running: { close(): Promise<void> }[] = [];
afterEach(async () => {
  // `splice(0)` empties the list while handing it over, so nothing is closed again after the next
  // test.
  for (const one of running.splice(0)) await one.close();
});

const film: ExternalLinkQuery = {
  site: "imdb",
  title: "La luz",
  originalTitle: null,
  year: 2024,
  mediaType: "movie",
  tmdbId: null,
  imdbId: null,
  wikidataId: null,
};

// Columns: name, known ids, expected address and, where it matters, the site's own address. Plain
// http passes for localhost but not for `imdb.example`. The id `tt1/../../evil` doesn't match as a
// whole, and without a `tmdbId` there is nothing else to ask.
test.each<[string, Partial<ExternalLinkQuery>, string, string?]>([
  ["a known id", { imdbId: "tt0133093" }, "https://imdb.example/title/tt0133093/"],
  ["the title service's ids", { tmdbId: 603 }, "https://imdb.example/title/tt0000603/"],
  ["an id that is none", { imdbId: "tt1/../../evil" }, ""],
  ["a title unknown to the service", { tmdbId: 1 }, ""],
  ["no ids at all", {}, ""],
  ["a site on this machine", { imdbId: "tt1" }, "http://localhost:1/films/title/tt1/", "http://localhost:1/films"],
  ["a site without https", { imdbId: "tt0133093" }, "", "http://imdb.example"],
  ["the review site", { site: "filmaffinity", tmdbId: 603 }, "https://reviews.example/es/film932476.html"],
  ["the review site, no such claim", { site: "filmaffinity", wikidataId: "Q1" }, ""],
])("a title's page by %s", async (_name, known, url, imdbUrl = "https://imdb.example") => {
  // Plays both the title service and Wikidata: film 603 leads to `tt0000603` and `Q42`, and `Q42`
  // to 932476. Other entities have no claims, and other paths answer 404.
  const service = await webService((address, response) => {
    const entity = address.searchParams.get("entity");
    if (address.pathname === "/3/movie/603/external_ids") {
      response.end('{"imdb_id": "tt0000603", "wikidata_id": "Q42"}');
    } else if (entity === "Q42") {
      response.end('{"claims": {"P480": [{"mainsnak": {"datavalue": {"value": "932476"}}}]}}');
    } else if (entity) response.end('{"claims": {}}');
    else response.writeHead(404).end("{}");
  });
  const links = createLinks({
    tmdbApiUrl: service.url,
    tmdbApiKey: "key",
    imdbUrl,
    filmaffinityUrl: "https://reviews.example",
    wikidataUrl: service.url,
  });
  // Closed in this order, the links end before the service they ask.
  running.push(links, service);
  const request = { id: 5, query: { ...film, ...known } };
  const answer = await jobClient(links.handlers).ask("ResolveExternalLinkReq", request, "ResolveExternalLinkResp");
  expect(answer).toMatchObject({ id: 5, url, score: url ? 1 : null });
});
