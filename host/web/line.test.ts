/*
 * Checks how Line decides that the connection is gone and when it is back. The network is
 * pretended: hosts are heard of through originNews, and the function given to Line fails for those
 * in a set of silent ones. The tests then ask isGone() and back(), some of them on a fake clock.
 * The last test leaves Line out and tries reach() on a real TLS server on this machine.
 */
import type { AddressInfo } from "node:net";
import { createServer } from "node:tls";
import { afterEach, expect, test, vi } from "vitest";
import { makeOwnCertificate } from "../../sample/receivers/google_cast/own_certificate.ts";
import { Line } from "./line.ts";
import { originNews } from "./origin_news.ts";
import { reach } from "./witness.ts";

const lines: Line[] = [];
afterEach(() => {
  // originNews is shared by all tests, so each line is closed after its own. splice(0) empties the
  // list in the same step.
  for (const line of lines.splice(0)) line.close();
  vi.useRealTimers();
});

const noNames = "no names";
/**
 * Heard of after a.test and b.test, and all silent. Those two still answer, so a judgement from
 * the latest hosts alone would go wrong.
 */
const pieces = Array.from({ length: 9 }, (_, number) => `piece${number}.test`);

/** `silent`: hosts that nobody reaches, or `noNames`. */
function watchLine(silent: Set<string>) {
  const line = new Line(
    () => {},
    async ({ origin }, isByName) => {
      // With `noNames` in the set, a try by name fails while one by address still succeeds, as
      // when just the name server is down.
      if (silent.has(origin.hostname) || (isByName && silent.has(noNames))) throw new Error("silent");
    },
  );
  lines.push(line);
  return line;
}

/**
 * The default address is from a range reserved for documentation and stands for a host outside the
 * local network.
 */
function hear(address: string, ip = "203.0.113.5") {
  originNews.emit("answered", new URL(address), ip);
}

const film = "https://films.test/1.mp4";

// Each row holds its title, the origins heard of, the silent hosts, whether the failure was a cut,
// and the expected isGone. In "nobody answers", a.test and b.test are both silent, so the line is
// gone. With a.test as the one host heard of, its silence proves nothing unless the failure was
// also a cut.
test.each([
  ["others answer", ["https://a.test", "https://b.test"], ["films.test"], false, false],
  ["nobody answers", ["https://a.test", "https://b.test"], ["films.test", "a.test", "b.test"], false, true],
  // In whose name a login page answers
  [
    "only those without a certificate answer",
    ["https://a.test", "https://b.test", "http://c.test"],
    ["a.test", "b.test"],
    false,
    true,
  ],
  ["one that is silent may be at fault itself", ["https://a.test"], ["films.test", "a.test"], false, false],
  ["no request gets out", ["https://a.test"], ["films.test", "a.test"], true, true],
  ["only the name server fails", ["https://a.test", "https://b.test"], [noNames], true, true],
  ["only one name can't be found", ["https://a.test", "https://b.test"], ["films.test"], true, false],
  [
    "all the hosts of one stream fail together",
    ["https://a.test", "https://b.test", ...pieces.map((host) => `https://${host}`)],
    pieces,
    false,
    false,
  ],
  ["no request gets out, and nothing outside was ever heard of", [], ["films.test"], true, false],
])("%s", async (_, heard, silent, isCut, isGone) => {
  const line = watchLine(new Set(silent));
  for (const address of heard) hear(address);
  // The failure is told before the question, as the same silent hosts can lead to different
  // answers depending on isCut.
  originNews.emit("failed", new URL(film), isCut);
  expect(await line.isGone(film)).toBe(isGone);
});

test("sources in the local network have nothing to do with the line", async () => {
  const line = watchLine(new Set(["a.test", "b.test"]));
  for (const address of ["https://a.test", "https://b.test"]) hear(address);
  // From here on the name disk.home counts as local, because it answered from a private address.
  hear("http://disk.home/", "192.168.1.7");
  const near = [
    "http://192.168.1.9/1.mp4",
    "http://disk.home/1.mp4",
    "http://127.0.0.1:5000/",
    "http://[::1]/",
    "/films/1.mp4",
  ];
  expect(await Promise.all(near.map((address) => line.isGone(address)))).toEqual(near.map(() => false));
  // A local server that passes on something from outside depends on the line after all. This is
  // told for its origin and then holds for every path under it, here /film.
  originNews.emit("passedOn", new URL("http://127.0.0.1:5000"));
  expect(await line.isGone("http://127.0.0.1:5000/film")).toBe(true);
});

test("a login page that answers to every name takes no source into the local network", async () => {
  const line = watchLine(new Set(["a.test", "b.test", "films.test"]));
  for (const address of ["https://a.test", "https://b.test", film]) hear(address);
  for (const address of [film, "https://new.test"]) hear(address, "10.0.0.1");
  expect([await line.isGone("https://new.test"), await line.isGone(film)]).toEqual([false, true]);
  hear("https://new.test");
  expect(await line.isGone("https://new.test")).toBe(true);
});

test("it is back when somebody answers, asked or not", async () => {
  vi.useFakeTimers();
  // The line's checks read this same set, so removing or adding a host changes the network in the
  // middle of the test.
  const silent = new Set(["a.test", "b.test", "c.test", "d.test", "e.test"]);
  const line = watchLine(silent);
  for (const host of silent) hear(`https://${host}`);
  expect(await line.isGone(film)).toBe(true);
  let isBack = false;
  void line.back().then(() => (isBack = true));
  // An answer over plain http does not end the wait, since a login page can give one in any name.
  hear("http://portal.test/");
  await vi.advanceTimersByTimeAsync(60_000);
  expect(isBack).toBe(false);
  // One host that answers again is enough, and the line finds it by its own tries within 15
  // seconds.
  silent.delete("a.test");
  await vi.advanceTimersByTimeAsync(15_000);
  expect([isBack, await line.isGone(film)]).toEqual([true, false]);

  silent.add("a.test");
  expect(await line.isGone(film)).toBe(true);
  const back = line.back();
  // Here the news alone ends the wait; the clock is not moved.
  hear(film);
  await back;
  // When the line is back there is nothing to wait for, so even a signal that runs out at once
  // causes no rejection.
  expect(await line.back(AbortSignal.timeout(0))).toBeUndefined();
});

test("where names alone are missing, requests may try again after a while", async () => {
  vi.useFakeTimers();
  const line = watchLine(new Set([noNames]));
  for (const address of ["https://a.test", "https://b.test"]) hear(address);
  originNews.emit("failed", new URL(film), true);
  expect(await line.isGone(film)).toBe(true);
  let isBack = false;
  void line.back().then(() => (isBack = true));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(isBack).toBe(false);
  await vi.advanceTimersByTimeAsync(20_000);
  // back() ends between 20 and 40 seconds although isGone still says true. Its end is leave to try
  // again, not proof that the line works.
  expect([isBack, await line.isGone(film)]).toEqual([true, true]);
});

test("an encrypted host is reached only under its own certificate", async () => {
  // The empty listener matters: an "error" event on a socket without one would be thrown and end
  // the test run.
  await using server = createServer(makeOwnCertificate("login.test"), (socket) => socket.on("error", () => {}));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  // Over http a connection is enough. Over https the certificate is checked as well, and one made
  // for login.test does not fit a.test.
  await expect(reach({ origin: new URL(`http://a.test:${port}`), ip: "127.0.0.1" })).resolves.toBeUndefined();
  await expect(reach({ origin: new URL(`https://a.test:${port}`), ip: "127.0.0.1" })).rejects.toThrow();
  // With true the name itself has to be found. The ending .test is reserved, so this fails
  // although the given ip answers.
  await expect(reach({ origin: new URL(`http://a.test:${port}`), ip: "127.0.0.1" }, true)).rejects.toThrow();
});
