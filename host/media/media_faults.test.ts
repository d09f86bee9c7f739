/*
 * Checks which fault code a failing origin or a broken film leads to: before playback, in the
 * middle of it, and when the film ends too early. One film made at the start serves every test,
 * while each test has its own origin and host. Before playback the fault comes as the rejection of
 * prepare; later it is asked for with faultOf, because the answer has already begun by then.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import type { Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MediaFault } from "./index.ts";
import { frameTimes } from "./testing/decoded.ts";
import { type Answer, bitByBit, listen, send, serveMedia } from "./testing/served_media.ts";
import { framesASecond, makeTestMedia } from "./testing/test_media.ts";

const seconds = 50;
/**
 * Short, so that a silent origin is given up after 0.6 seconds and the tests don't wait long.
 */
const limits = { responseMs: 600, stallMs: 600 };

let folder = "";
let film = Buffer.alloc(0);

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-media-"));
  const path = join(folder, "film.mkv");
  // Large enough that reading its beginning doesn't reach its end
  const video = { codec: "libx264", options: { qp: 0 } } as const;
  film = await readFile(
    await makeTestMedia({ path, seconds, size: "640x360", video, audio: [{ codec: "aac", language: "eng" }] }),
  );
});

afterAll(() => rm(folder, { recursive: true }));

test.each<{ name: string; answer: Answer; code: string }>([
  { name: "an origin that hangs up", answer: (request) => void request.socket.destroy(), code: "unreachable" },
  { name: "an origin that never answers", answer: () => {}, code: "timeout" },
  {
    name: "an origin that wants to speak otherwise",
    answer: (request) =>
      void request.socket.end("HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n"),
    code: "unreachable",
  },
  { name: "a refusal", answer: (_, response) => void response.writeHead(403).end("no"), code: "http_403" },
  {
    name: "a web page",
    answer: (request, response) => send(Buffer.from("<html>Sign in"))(request, response),
    code: "not_media",
  },
  { name: "an empty file", answer: (_, response) => void response.end(), code: "not_media" },
  {
    name: "a film whose head is broken",
    // The first 64 bytes are real, so the file begins like a film and goes wrong after that.
    answer: (request, response) =>
      send(Buffer.concat([film.subarray(0, 64), Buffer.alloc(200_000, 0xa5)]))(request, response),
    code: "damaged",
  },
])("$name is named before playback and leaves nothing behind", async ({ answer, code }) => {
  await using origin = await listen(answer);
  await using host = await serveMedia({ limits });
  const { token } = host.media.registerFor("playback", { kind: "network", url: `${origin.origin}/film.mkv` });
  // The rejection becomes a value here. Should prepare succeed, its result has no such code and
  // the next check fails.
  const fault: MediaFault = await host.media.prepare(token, { canPlay: [] }).catch((error) => error);
  expect(fault.code).toBe(code);
  await host.media.releaseOwner("playback");
  expect(host.media.converterPids()).toEqual([]);
  // Polled, since sockets may close a moment after the release.
  await expect.poll(origin.connections).toBe(0);
});

// The answers are made by functions because this table is built before beforeAll has run, when the
// film is still an empty buffer.
test.each<{ name: string; later: () => Answer; code: string }>([
  { name: "a refusal", later: () => (_, response) => void response.writeHead(403).end(), code: "http_403" },
  { name: "an error", later: () => (_, response) => void response.writeHead(503).end(), code: "http_503" },
  { name: "a file of another length", later: () => send(film.subarray(0, film.length - 5000)), code: "changed" },
  { name: "a silent origin", later: () => () => {}, code: "timeout" },
])("$name in mid-play is named, and playback goes on when it is over", async ({ later, code }) => {
  let answer = send(film, bitByBit);
  const lines = new Set<Socket>();
  await using origin = await listen((request, response) => {
    lines.add(request.socket);
    answer(request, response);
  });
  await using host = await serveMedia({ limits });
  const { token } = host.media.registerFor("playback", { kind: "network", url: `${origin.origin}/film.mkv` });
  const { path } = await host.media.prepare(token, { canPlay: ["avc1.640028", "mp4a.40.2"] });
  const reader = (await host.get(path)).body!.getReader();
  // Waiting for the first piece makes sure that playback has begun before the origin changes.
  const pieces = [(await reader.read()).value!];
  answer = later();
  // Cutting the open connections forces the host to ask again, and the new request meets the
  // changed answer.
  for (const line of lines) line.destroy();
  // Not awaited yet: the film must go on being read while the fault is waited for, and it can end
  // only after the origin has recovered.
  const whole = (async () => {
    for (let next = await reader.read(); !next.done; next = await reader.read()) pieces.push(next.value);
    return Buffer.concat(pieces);
  })();
  await expect.poll(() => host.media.faultOf(token)?.code).toBe(code);
  answer = send(film, bitByBit);
  // The full count shows that the break cost no frame and repeated none.
  expect((await frameTimes(await whole)).length).toBe(seconds * framesASecond);
});

test("a film that ends long before its time is damaged, not merely over", async () => {
  await using origin = await listen((request, response) => send(film.subarray(0, film.length / 2))(request, response));
  await using host = await serveMedia({ limits });
  const { token } = host.media.registerFor("playback", { kind: "network", url: `${origin.origin}/film.mkv` });
  const { path } = await host.media.prepare(token, { canPlay: ["avc1.640028", "mp4a.40.2"] });
  // The body has to fail rather than end properly, or a player would take the break for the end of
  // the film.
  await expect(host.get(path).then((answer) => answer.arrayBuffer())).rejects.toThrow("terminated");
  expect(host.media.faultOf(token)?.code).toBe("damaged");
});
