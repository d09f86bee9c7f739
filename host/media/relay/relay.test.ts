/*
 * Puts a media host between a reader and small local HTTP servers that act as origins, and checks
 * what passes through. A test starts its servers with `await using`, so that they are closed
 * however it ends, registers a source in `host.media`, and fetches the path it gets back with
 * `host.get`. What is checked is either the answer that the reader gets or what the origin has
 * seen and counted. Where a test is about change, an ordinary request comes first, since the host
 * compares later answers with the length it learnt then.
 */
import { setTimeout as wait } from "node:timers/promises";
import { expect, test } from "vitest";
import { type Answer, listen, serveMedia } from "../testing/served_media.ts";

/**
 * The pattern repeats after 251 bytes, not after a power of two, so a piece cut at a wrong round
 * offset shows: byte 1000 is 247, byte 1024 is 20.
 */
const film = Buffer.from(Array.from({ length: 4000 }, (_, index) => index % 251));

/** A static server that wants its own page as the referrer. */
const guarded: Answer = (request, response) => {
  if (request.headers.referer !== "https://site.example/") return response.writeHead(403).end("no");
  // Understands ranges with both ends only; `bytes=0-` gets the whole film with a 200, as does no
  // range.
  const range = /bytes=(\d+)-(\d+)/.exec(request.headers.range ?? "");
  // The cookie is there to be held back: the first test makes sure that it isn't in the relayed
  // answer.
  if (range === null) return response.writeHead(200, { "content-length": film.length, "set-cookie": "a=1" }).end(film);
  const [from, to] = [Number(range[1]), Number(range[2])];
  const headers = { "content-range": `bytes ${from}-${to}/${film.length}` };
  // The end of a range is its last byte, that of `subarray` the one after: `1000-1009` needs
  // `subarray(1000, 1010)` for its ten bytes.
  return response.writeHead(206, headers).end(film.subarray(from, to + 1));
};

test("passes source headers and ranges to the origin, and its answer back", async () => {
  await using origin = await listen(guarded);
  await using host = await serveMedia();
  const headers = { Referer: "https://site.example/" };
  const { path } = host.media.register({ kind: "network", url: `${origin.origin}/film.mp4?key=1`, headers });

  const whole = await host.get(path);
  expect(Buffer.from(await whole.arrayBuffer()).equals(film)).toBe(true);
  expect(whole.headers.get("x-final-address")).toBe(`${origin.origin}/film.mp4?key=1`);
  expect(whole.headers.get("set-cookie")).toBeNull();

  const part = await host.get(path, { range: "bytes=1000-1009" });
  expect([part.status, part.headers.get("content-range")]).toEqual([206, "bytes 1000-1009/4000"]);
  expect(Buffer.from(await part.arrayBuffer()).equals(film.subarray(1000, 1010))).toBe(true);

  expect((await host.get("/media/unknown/source")).status).toBe(404);
});

test("follows redirects, but takes credentials to no other origin", async () => {
  // Sends back the headers it got, so the body of the final answer shows what came along over the
  // redirects.
  await using target = await listen((request, response) => void response.end(JSON.stringify(request.headers)));
  await using first = await listen((request, response) => {
    // Two hops: `/a` to `/b` stays on this origin, `/b` to `/c` leaves it.
    const next = request.url === "/a" ? "/b" : `${target.origin}/c`;
    response.writeHead(302, { location: next, "x-seen": String(request.headers.authorization) }).end();
  });
  await using host = await serveMedia();
  const headers = { Authorization: "secret", Cookie: "id=1", "User-Agent": "Player" };
  const answer = await host.get(host.media.register({ kind: "network", url: `${first.origin}/a`, headers }).path);
  const seen = (await answer.json()) as Record<string, string>;
  expect(answer.headers.get("x-final-address")).toBe(`${target.origin}/c`);
  expect([seen.authorization, seen.cookie, seen["user-agent"]]).toEqual([undefined, undefined, "Player"]);
});

test("tells of refusals in mid-play, and goes on from a renewed address", async () => {
  await using origin = await listen((request, response) => {
    if (request.url === "/old") response.writeHead(410).end();
    else if (request.url === "/longer") response.writeHead(206, { "content-range": "bytes 0-0/9999" }).end("x");
    else guarded(request, response);
  });
  await using host = await serveMedia();
  const headers = { Referer: "https://site.example/" };
  const { token, path } = host.media.register({ kind: "network", url: `${origin.origin}/film`, headers });
  // The answer `bytes 0-9/4000` fixes the source's length, which the renewals below are measured
  // against.
  await (await host.get(path, { range: "bytes=0-9" })).arrayBuffer();
  expect(await host.media.renew(token, { url: `${origin.origin}/film`, headers })).toBe("unchanged");
  // A total of 9999 can't belong to the film of 4000 bytes.
  expect(await host.media.renew(token, { url: `${origin.origin}/longer` })).toMatch(/^incompatible/);
  // Without the referrer the origin answers 403.
  expect(await host.media.renew(token, { url: `${origin.origin}/film` })).toBe("failed");

  const other = host.media.register({ kind: "network", url: `${origin.origin}/old` });
  const statuses: number[] = [];
  host.media.onOriginStatus(other.token, (status) => statuses.push(status));
  expect((await host.get(other.path)).status).toBe(410);
  expect(statuses).toEqual([410]);
  // Token and path outlive the renewal, so the old path is asked again below.
  expect(await host.media.renew(other.token, { url: `${origin.origin}/film`, headers })).toBe("applied");
  expect((await host.get(other.path)).status).toBe(200);
});

test("a file that now ends before the wanted place has changed", async () => {
  let length = 4000;
  await using origin = await listen((request, response) => {
    if (!request.headers.range) return response.end("x".repeat(length));
    const from = Number(/=(\d+)/.exec(request.headers.range)![1]);
    if (from >= length) return response.writeHead(416, { "content-range": `bytes */${length}` }).end();
    return response.writeHead(206, { "content-range": `bytes ${from}-${from}/${length}` }).end("x");
  });
  await using host = await serveMedia();
  const { path } = host.media.register({ kind: "network", url: `${origin.origin}/film` });
  // Teaches the host the length of 4000; without it there would be nothing to compare with later.
  await (await host.get(path, { range: "bytes=0-0" })).text();
  expect((await host.get(path, { range: "bytes=4000-" })).status).toBe(416);
  length = 3000;
  expect((await host.get(path, { range: "bytes=3500-" })).headers.get("x-media-fault")).toBe("changed");
  // Here the content length of 3000 gives it away, which Node adds when `end` gets the whole body
  // at once.
  expect((await host.get(path)).headers.get("x-media-fault")).toBe("changed");
});

test("reads no more than is taken, and lets go of the origin with the reader", async () => {
  let sent = 0;
  await using origin = await listen((_, response) => {
    const piece = Buffer.alloc(1 << 20);
    const push = () => {
      // `write` returns false once the response has buffered enough, and `drain` starts the loop
      // again. So `sent` can't run far ahead of what is read.
      while (!response.destroyed && response.write(piece)) sent += piece.length;
    };
    response.writeHead(200, { "content-length": 2 ** 33 });
    response.on("drain", push);
    push();
  });
  await using host = await serveMedia();
  const answer = await host.get(host.media.register({ kind: "network", url: origin.origin }).path);
  const reader = answer.body!.getReader();
  await reader.read();
  // Gives a relay that reads ahead without limit the time to show it.
  await wait(300);
  expect(sent).toBeLessThan(64 << 20);
  await reader.cancel();
  await expect.poll(origin.connections).toBe(0);
});

test.each([
  ["a playlist that a torrent saved leads to no service of this machine", `btih_${"a".repeat(40)}`, 502, 0],
  ["one that the viewer has from elsewhere may", "films", 200, 1],
])("%s", async (_, folder, status, asked) => {
  let requests = 0;
  await using service = await listen((_request, response) => {
    // Counted because a 502 alone doesn't tell whether the service was reached.
    requests++;
    response.end("done");
  });
  await using host = await serveMedia();
  // The folder's name is all that differs between the two rows. Both sources are registered for
  // the same `playback`, the playlist first.
  host.media.registerFor("playback", { kind: "file", url: `/downloads/${folder}/Film/film.m3u8` });
  const { path } = host.media.registerFor("playback", { kind: "network", url: `${service.origin}/delete` });
  expect([(await host.get(path)).status, requests]).toEqual([status, asked]);
});

test("answers ranges of allowed files only", async () => {
  await using host = await serveMedia({ allowFile: (path) => path === import.meta.filename });
  const own = host.media.register({ kind: "file", url: import.meta.filename });
  // A range without a start counts from the end: these are the last six bytes.
  const part = await host.get(own.path, { range: "bytes=-6" });
  expect([part.status, (await part.text()).length]).toEqual([206, 6]);
  expect((await host.get(own.path, { range: "bytes=99999999-" })).status).toBe(416);
  expect((await host.get(host.media.register({ kind: "file", url: "/etc/passwd" }).path)).status).toBe(403);
});
