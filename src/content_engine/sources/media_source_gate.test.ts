import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { sharedManifests } from "../../downloads/engine/analysis/shared_manifest_cache.ts";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { DefaultMediaSourceGate } from "./media_source_gate.ts";

const mp4 = Buffer.concat([Buffer.from("\0\0\0\x18ftypisom"), Buffer.alloc(5000)]);
const answers: Record<string, [type: string, body: string | Buffer]> = {
  "/film": ["application/octet-stream", mp4],
  "/master.m3u8": ["text/plain", "#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1\nlow/media.m3u8\n"],
  "/low/media.m3u8": ["text/plain", "#EXTM3U\n#EXTINF:4,\n1.ts\n"],
  "/low/1.ts": ["video/mp2t", "G"],
  "/hollow.m3u8": ["text/plain", "#EXTM3U\n#EXTINF:4,\ngone.ts\n"],
  "/stream.mpd": ["application/dash+xml", '<?xml version="1.0"?>\n<MPD></MPD>'],
  "/page": ["text/html; charset=utf-8", "<!doctype html><p>Sign in"],
  "/page.m3u8": ["text/plain", "<html>"],
  "/noise": ["application/octet-stream", "nothing known"],
};
let requests: string[];
const site = createServer(({ url }, response) => {
  requests.push(url!);
  const answer = answers[url!];
  if (answer) response.writeHead(200, { "Content-Type": answer[0] }).end(answer[1]);
  else response.writeHead(403).end();
});
let device: TestPlatform;
let gate: DefaultMediaSourceGate;

beforeAll(async () => {
  setLogSink(null);
  device = await createTestPlatform();
  setPlatform(device.platform);
  site.listen(0, "127.0.0.1");
  await once(site, "listening");
});
beforeEach(() => {
  requests = [];
  gate = new DefaultMediaSourceGate(device.platform.createHttpClient());
});
afterAll(async () => {
  site.close();
  await device.close();
});

const addressOf = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}${path}`;
const probe = (path: string, { mediaMode = true, strict = false, signal = new AbortController().signal } = {}) =>
  gate.runPreflight({
    url: addressOf(path),
    ...{ headers: null, videoFormat: null, videoExtension: null, sourceType: null, skipSsl: true },
    ...{ mediaMode, strict, signal },
  });

test.each([
  ["/film", {}, "verified"],
  ["/film", { mediaMode: false }, "skipped"],
  ["/master.m3u8", {}, "verified"],
  ["/hollow.m3u8", {}, "failed"],
  ["/hollow.m3u8", { mediaMode: false }, "verified"],
  ["/stream.mpd", {}, "verified"],
  ["/page", {}, "failed"],
  ["/page.m3u8", { mediaMode: false }, "failed"],
  ["/noise", {}, "skipped"],
  ["/noise", { strict: true }, "failed"],
  ["/refused", {}, "failed"],
])("%s with %j: %s", async (path, more, state) => {
  expect((await probe(path, more)).state).toBe(state);
});

test("equal sources share a probe, which goes on when one of those who wait is cancelled", async () => {
  const cancelled = new AbortController();
  const both = [probe("/master.m3u8", { signal: cancelled.signal }), probe("/master.m3u8")];
  cancelled.abort();
  expect((await Promise.all(both)).map(({ state }) => state)).toEqual(["cancelled", "verified"]);
  expect((await probe("/master.m3u8")).manifest?.text).toBe(answers["/master.m3u8"]![1]);
  const address = addressOf("/master.m3u8");
  expect(sharedManifests.getSharedManifest({ url: address, headers: {}, skipSsl: true })).toMatchObject({
    ...{ manifest: answers["/master.m3u8"]![1], finalUrl: address, kind: "hls", contentType: "text/plain" },
  });
  expect(requests).toEqual(["/master.m3u8", "/low/media.m3u8", "/low/1.ts"]);
});
