/*
 * Sends requests to local servers in three ways and checks what each way reports to `originNews`.
 * The table `ways` brings the three into one shape, a function of a URL, so that both tests run
 * once for each of them.
 */
import { once } from "node:events";
import { expect, test } from "vitest";
import { requestOrigin } from "../channels/http/origin.ts";
import { askOrigin, OriginConnections } from "../media/relay/origin_request.ts";
import { listen } from "../media/testing/served_media.ts";
import { fetchBytes } from "./fetch_bytes.ts";
import { originNews } from "./origin_news.ts";

const { signal } = new AbortController();
const limits = { connectTimeoutMs: 5000, receiveTimeoutMs: 5000, maxBytes: null, notThisMachine: false };
const ways: [string, (url: string) => Promise<unknown>][] = [
  ["a fetch", (url) => fetchBytes(url, { signal, maxBytes: 100 })],
  [
    "a request of the page",
    (url) =>
      requestOrigin({ url, method: "GET", headers: {}, followRedirects: true, ...limits }, Buffer.alloc(0), signal),
  ],
  [
    "a request for a film",
    (url) =>
      askOrigin({
        ...{ url, method: "GET", headers: {}, requestHeaders: {}, connections: new OriginConnections() },
        limits: { responseMs: 5000, stallMs: 5000 },
      }),
  ],
];

test.each(ways)("%s tells who answered, but not where that led", async (_, request) => {
  await using login = await listen((_, response) => void response.end("Log in"));
  await using origin = await listen((_, response) => void response.writeHead(302, { location: login.origin }).end());
  const heard: string[] = [];
  const hear = (address: URL, ip: string) => heard.push(`${address.origin} ${ip}`);
  originNews.on("answered", hear);
  await request(origin.origin);
  originNews.off("answered", hear);
  // The whole list is compared, so a second report, for the server that the 302 leads to, would
  // fail the test as well.
  expect(heard).toEqual([`${origin.origin} 127.0.0.1`]);
});

test.each(ways)("%s tells that it failed", async (_, request) => {
  // Listens before the request goes out: an emitter keeps nothing for those who come later.
  const heard = once(originNews, "failed");
  await expect(request("http://127.0.0.1:1/film")).rejects.toThrow();
  // A refused connection gives ECONNREFUSED, which isn't among the codes that `tellFailure` counts
  // as cut, hence false.
  expect(await heard).toEqual([new URL("http://127.0.0.1:1/film"), false]);
});
