/*
 * Tests the playback engine in a browser, against the sample server and against small origins that
 * the tests start themselves. beforeAll starts the application, loads the script of player_page.ts
 * and connects it. A test puts its film in the global playing, often through watch or
 * watchOnceItMoves, works on it inside page.evaluate and finishes with end. All tests share one
 * page, so a film or a changed browser function that is left behind would reach the next test.
 */
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { createServer as createHttpServer } from "node:http";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { beforeAll, expect, inject, test } from "vitest";
import { makeTestMedia } from "../../host/media/testing/test_media.ts";
import { type App, expectErrors, startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

/**
 * Types for names that exist only in the page: the script puts its exports under playerPage, and
 * the tests set playing. Functions given to page.evaluate travel as text, so whatever they need
 * from this process must be passed as an argument.
 */
declare const playerPage: typeof import("../pages/player_page.ts");
declare global {
  var playing: InstanceType<typeof playerPage.Playing>;
}

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
const film = `${sample}/media/films/sierra.mp4`;
/** Too long to be buffered whole. */
const longFilm = `${sample}/media/films/viaje.mp4`;
let app: App;
let page: Page;

beforeAll(async () => {
  const script = await buildPageScript("player_page.ts", "playerPage");
  app = await startApp();
  page = app.page;
  // Run as text, the script leaves playerPage as a global for all later calls; a reload of the
  // page would lose it.
  await page.evaluate(script);
  await page.evaluate(() => playerPage.connect());
  // A browser plays nothing aloud before the page was touched
  await page.mouse.click(2, 2);
});

/** Plays a source for a moment and says what was seen and heard. */
async function watch(
  source: string,
  options: { headers?: Record<string, string>; formatHint?: "hls"; initialPosition?: number } = {},
) {
  return page.evaluate(
    async ([source, options]) => {
      // Kept as a global so that later calls, and end, find the same film. It plays on after watch
      // has answered.
      globalThis.playing = new playerPage.Playing();
      await playing.load(source, options);
      await playing.controller.play();
      return playing.perceive(2);
    },
    [source, options] as const,
  );
}

/** For what the host has to prepare first. */
async function watchOnceItMoves(source: string, initialPosition = 0) {
  return page.evaluate(
    async ([source, initialPosition]) => {
      globalThis.playing = new playerPage.Playing();
      await playing.load(source, { initialPosition });
      await playing.controller.play();
      // currentTime counts seconds and initialPosition milliseconds: with 20 000 the wait lasts
      // until currentTime is above 20. Measuring sooner could spend the two seconds of perceive on
      // a picture that has not begun to move.
      const isStill = () => playing.video.currentTime * 1000 <= initialPosition;
      while (isStill()) await new Promise((resolve) => setTimeout(resolve, 100));
      return playing.perceive(2);
    },
    [source, initialPosition] as const,
  );
}

/** The browser itself reports every request that was refused. */
const expectRefusals = () => expectErrors(app, /^Failed to load resource/);

/** Numbers of the processes in which the host reads and converts media. */
function converters(): string[] {
  // The empty titles after each = make ps leave out its heading, so every line begins with the two
  // numbers.
  const { stdout } = spawnSync("ps", ["-A", "-o", "pid=,ppid=,args="], { encoding: "utf8" });
  const processes = stdout.split("\n").map((line) => line.trim().split(/\s+/));
  // Counts only direct children of the host. The empty line at the end has no parent, which gives
  // NaN and so matches nothing.
  const isOwn = ([, parent, ...args]: string[]) =>
    Number(parent) === app.host.process.pid && args.join(" ").includes("converter");
  return processes.filter(isOwn).map(([id]) => id!);
}

const end = () => page.evaluate(() => playing.end());
/**
 * Two seconds at 24 pictures each give about 48, so more than 20 leaves room for a slow machine
 * while a standing picture still fails. Loudness is a sum of levels, so total silence gives 0.
 */
const moving = { frames: expect.toSatisfy((frames) => frames > 20), loudness: expect.toSatisfy((sum) => sum > 0) };

test("a stream that only its own page may play has picture and sound", async () => {
  const headers = { Referer: "https://cine.lumora.example/" };
  expect(await watch(`${sample}/media/guarded/master.m3u8`, { headers, formatHint: "hls" })).toMatchObject(moving);
  await end();
});

test("a playlist in a file plays, with what lies beside it and what it names in the web", async () => {
  // The blanks, the accent and the # have to survive the way into an address. pathToFileURL writes
  // # as %23; a bare one would turn the rest of the path into a fragment.
  const folder = join(app.dataDir, "downloads", "mi película #1");
  await mkdir(folder, { recursive: true });
  const copy = async (name: string, base: string, file: string) => {
    const playlist = await (await fetch(new URL(name, base))).text();
    // Resolves against the playlist's own address, not the base, so a part named in
    // video-480/index.m3u8 is looked for in video-480.
    const inWeb = (address: string) => new URL(address, new URL(name, base)).href;
    // Lines that are neither empty nor tags are addresses, and tags carry theirs in URI. All of
    // them become whole addresses in the web, except the 480 playlist, which leads to the copy
    // beside this file; %20 there is the blank in that copy's name.
    const whole = playlist
      .replace(/^[^#\s].*$/gm, (line) => (line === "video-480/index.m3u8" ? "imagen%20480.m3u8" : inWeb(line)))
      .replace(/(?<=URI=")[^"]+/g, inWeb);
    await writeFile(join(folder, file), whole);
  };
  await copy("master.m3u8", `${sample}/media/adaptive/`, "película.m3u8");
  await copy("video-480/index.m3u8", `${sample}/media/adaptive/`, "imagen 480.m3u8");
  const address = pathToFileURL(join(folder, "película.m3u8")).href;
  expect(await watch(address, { formatHint: "hls" })).toMatchObject(moving);
  await end();
});

test("a DASH film has picture and sound, whatever prefix the names in its manifest have", async () => {
  const base = `${sample}/media/adaptive/`;
  const manifest = await (await fetch(`${base}manifest.mpd`)).text();
  // Period becomes d:Period in opening and closing tags alike, and the first xmlns= becomes
  // xmlns:d=, which binds the prefix. Only names with a capital letter match, so the XML
  // declaration stays as it is.
  const prefixed = manifest.replace(/<(\/?)([A-Z])/g, "<$1d:$2").replace("xmlns=", "xmlns:d=");
  // The manifest comes from another address than its parts, so relative names need a BaseURL that
  // leads back to the sample server. $& puts the matched beginning of the Period back behind it.
  const served = prefixed.replace("<d:Period", `<d:BaseURL>${base}</d:BaseURL>$&`);
  // Answers every request with the manifest. Port 0 takes any free port, which is known only once
  // the server listens.
  const origin = createHttpServer((_, response) => response.end(served)).listen(0, "127.0.0.1");
  await once(origin, "listening");
  const { port } = origin.address() as AddressInfo;
  expect(await watch(`http://127.0.0.1:${port}/film.mpd`)).toMatchObject(moving);
  await end();
  origin.close();
});

test("a stream of which the browser keeps nothing comes from the host instead", async () => {
  await page.evaluate(() => {
    const { addSourceBuffer } = MediaSource.prototype;
    // Acts as a browser that accepts data and keeps none: a buffer for picture or sound alone
    // really takes only the beginning of a stream. The true function stays reachable through
    // keepAgain, which has to run before the next test uses the page.
    MediaSource.prototype.addSourceBuffer = function (type) {
      const buffer = addSourceBuffer.call(this, type);
      // The host's streams have picture and sound together
      if (type.includes(",")) return buffer;
      const append = buffer.appendBuffer;
      buffer.appendBuffer = (data) => {
        const bytes = ArrayBuffer.isView(data) ? data.buffer : data;
        // The beginning of a fragmented MP4 holds a moov box, its later parts do not. latin1 makes
        // one character of each byte, so a name can be searched for in binary data.
        const isBeginning = new TextDecoder("latin1").decode(bytes).includes("moov");
        // For the other parts updateend still has to come, and only after the call has returned,
        // as with a true append. A player that waits for it before its next append would otherwise
        // stand still.
        if (isBeginning) append.call(buffer, data);
        else setTimeout(() => buffer.dispatchEvent(new Event("updateend")));
      };
      return buffer;
    };
    Object.assign(globalThis, { keepAgain: () => Object.assign(MediaSource.prototype, { addSourceBuffer }) });
  });
  expect(await watchOnceItMoves(`${sample}/media/adaptive/master.m3u8`)).toMatchObject(moving);
  await end();
  await page.evaluate("keepAgain()");
});

test("a file on this device has picture and sound; one press of play is one call", async () => {
  const folder = join(app.dataDir, "downloads");
  await mkdir(folder, { recursive: true });
  const path = join(folder, "Película nº 1.mp4");
  await writeFile(path, Buffer.from(await (await fetch(film)).arrayBuffer()));
  expect(await watch(path)).toMatchObject(moving);
  const calls = await page.evaluate(async () => {
    await playing.controller.pause();
    // Drops the calls so far, the pause among them. The array is emptied in place because the
    // channel goes on pushing to this one.
    playerPage.calls.length = 0;
    await playing.controller.play();
    // Leaves a second in which a surplus call would show up.
    await playing.perceive(1);
    return [...playerPage.calls];
  });
  expect(calls).toEqual(["play"]);
  await end();
});

test("the second sound of a Matroska film is heard once it is chosen, and nothing stays behind", async () => {
  const addresses: string[] = [];
  // Notes every address the page asks for, so that the last one of the film can be tried again
  // after its end.
  page.on("request", (request) => addresses.push(request.url()));
  const first = await watch(`${sample}/media/films/bahia.mkv`);
  expect(first).toMatchObject(moving);
  const second = await page.evaluate(async () => {
    const { platform, textureId } = playing.controller;
    const tracks = await platform.getAudioTracks(textureId!);
    await platform.setAudioTrack(textureId!, null, tracks![1]!.index);
    // This second may still carry the old sound and is not measured; the pitch comes from the two
    // seconds after it.
    await playing.perceive(1);
    return { labels: tracks!.map(({ label }) => label), ...(await playing.perceive(2)) };
  });
  expect(second).toMatchObject({ labels: ["Español", "English"], ...moving });
  // The sample's English sound is the higher one
  expect(second.pitch).toBeGreaterThan(first.pitch * 1.2);
  // Taken before the end, to see which of these processes survive it. Exactly one has to go: of
  // two at work, one remains.
  const atWork = converters();
  await end();
  const segment = addresses.findLast((address) => address.includes("/media/"))!;
  const left = await page.evaluate(async (address) => {
    // No video element may be left in the page, and the film's last address has to answer 404, so
    // it is no longer served.
    return [document.querySelectorAll("video").length, (await fetch(address)).status];
  }, segment);
  expect(left).toEqual([0, 404]);
  // One more waits for the next film
  expect(converters().filter((process) => atWork.includes(process)).length).toBe(atWork.length - 1);
  expectRefusals();
});

test("an encrypted stream plays from any place where the browser deciphers nothing, as over http", async () => {
  // Puts an own property over the one that crypto inherits. configurable lets it be deleted at the
  // end, after which the browser's own subtle shows through again.
  await page.evaluate(() => void Object.defineProperty(crypto, "subtle", { value: undefined, configurable: true }));
  expect(await watchOnceItMoves(`${sample}/media/encrypted/master.m3u8`, 20_000)).toMatchObject(moving);
  await end();
  await page.evaluate(() => void Reflect.deleteProperty(crypto, "subtle"));
});

test("a lower quality shows long before what was fetched of the better one has played", async () => {
  await watch(`${sample}/media/adaptive/master.m3u8`);
  const height = () => page.evaluate(() => playing.video.videoHeight);
  // The better quality has to be on the screen first, or a height of 240 would say nothing about a
  // switch.
  await expect.poll(height).toBe(720);
  await page.evaluate(() => {
    const { platform, textureId } = playing.controller;
    return platform.setTrackParameters(textureId!, { width: 426, height: 240, bitrate: null });
  });
  await expect.poll(height).toBe(240);
  await end();
});

test.each(["films/sierra.mp4", "films/bahia.mkv", "films/orbita-hevc.mkv", "adaptive/master.m3u8"])(
  "%s begins at its start when it is shorter than the film before",
  async (path) => {
    // Asks for a start at 15 minutes, which lies behind the end of the film.
    expect(await watch(`${sample}/media/${path}`, { initialPosition: 900_000 })).toMatchObject(moving);
    const events = await page.evaluate(() => playing.events);
    expect(events).not.toContain("completed");
    // Only a few seconds have been played, so a place below 30 means that the film began at its
    // start and not near its end.
    expect(await page.evaluate(() => playing.video.currentTime)).toBeLessThan(30);
    await end();
  },
);

test.each([
  ["gone/film.mp4", "ERROR_CODE_IO_HTTP_STATUS"],
  ["faults/dead.mp4", "ERROR_CODE_IO_UNREACHABLE"],
  ["faults/page.mp4", "ERROR_CODE_PARSING_NOT_MEDIA"],
])("%s fails with its reason", async (path, code) => {
  const failure = await page.evaluate(async (address) => {
    globalThis.playing = new playerPage.Playing();
    // The rejection is turned into a value, because the error is needed inside the page: its
    // message is compared there with what the controller shows, and only its code and the outcome
    // are sent back.
    const error = await playing.load(address).catch((error) => error);
    return { code: error.code, isShown: playing.controller.value.value.errorDescription === error.message };
  }, `${sample}/media/${path}`);
  expect(failure).toEqual({ code, isShown: true });
  await end();
  expectRefusals();
});

test("many fast seeks in a film that is converted lead to the last of them", async () => {
  expect(await watch(`${sample}/media/films/orbita-hevc.mkv`)).toMatchObject(moving);
  const position = await page.evaluate(async () => {
    const { platform, textureId } = playing.controller;
    // The goals jump back and forth, and each seek comes about 50 ms after the one before was
    // accepted. 42 is the last.
    for (const seconds of [6, 48, 18, 54, 12, 36, 30, 57, 3, 42]) {
      await platform.seekTo(textureId!, seconds * 1000);
      await playing.perceive(0.05);
    }
    // Paused, so that the film does not run away from the goal while the picture is still being
    // fetched. A readyState of 3 means that there is data beyond the present place.
    await platform.pause(textureId!);
    while (playing.video.seeking || playing.video.readyState < 3) await playing.perceive(0.1);
    return platform.getPosition(textureId!);
  });
  expect(position).toBeGreaterThanOrEqual(42_000);
  // The 1.5 seconds allow for what played before the pause. The goals nearest to 42, which are 36
  // and 48, both fall outside.
  expect(position).toBeLessThan(43_500);
  await end();
  expectRefusals();
});

test("a film that the host prepares keeps up with a fast viewer, to its end", async () => {
  expect(await watch(`${sample}/media/films/bahia.mkv`)).toMatchObject(moving);
  const position = await page.evaluate(async () => {
    // At this speed 100 seconds of film pass in little more than six, so the host has to prepare
    // it at least as fast for the film not to stall.
    playing.video.playbackRate = 16;
    while (!playing.events.includes("completed")) await playing.perceive(0.2);
    return playing.controller.value.value.position;
  });
  // The position is in milliseconds: anything from 100 000 to 100 999 passes.
  expect(Math.floor(position / 1000)).toBe(100);
  await end();
});

test("a film outlasts a line that is gone for a moment, and its last picture stays", async () => {
  let isCut = false;
  const lines = new Set<Socket>();
  // A relay between the player and the sample server that can be cut. near is the player's side,
  // far the server's, and bytes are piped both ways.
  const line = createServer((near) => {
    if (isCut) return near.destroy();
    const far = connect(Number(new URL(sample).port), "127.0.0.1");
    for (const socket of [near, far]) {
      lines.add(socket);
      // Sockets stay in the set until they close, so that cut can reach them. The empty handler is
      // needed because an error event without a listener would end the process.
      socket.on("error", () => {}).on("close", () => lines.delete(socket));
    }
    near.pipe(far).pipe(near);
  }).listen(0, "127.0.0.1");
  const cut = () => {
    // The flag turns away new connections and the loop ends those that are open; either alone
    // would leave the film a way to the server.
    isCut = true;
    for (const socket of lines) socket.destroy();
  };
  await once(line, "listening");
  const { port } = line.address() as AddressInfo;
  expect(await watch(`http://127.0.0.1:${port}/media/films/viaje.mp4`)).toMatchObject(moving);
  const colour = async () => {
    const { channels } = await sharp(await page.screenshot()).stats();
    // Mean of each colour over the whole page, in steps of ten: 78 and 83 both give 8, so slight
    // differences do not count.
    return channels.map(({ mean }) => Math.round(mean / 10));
  };
  const before = await colour();
  cut();
  // Ten minutes in lies beyond what is buffered, so this seek needs the line that is gone. An
  // emptied or black picture would change the colours compared below.
  await page.evaluate(() => playing.controller.seekTo(600_000));
  await page.waitForTimeout(2000);
  expect(await colour()).toEqual(before);
  isCut = false;
  // Half a second past the goal, so the film has to play on from there and not merely report the
  // place of the seek.
  await expect
    .poll(() => page.evaluate(() => playing.controller.platform.getPosition(playing.controller.textureId!)))
    .toBeGreaterThan(600_500);
  expect(await page.evaluate(() => playing.perceive(1))).toMatchObject(moving);
  await end();
  // close only stops taking new connections; the open ones have to be cut.
  cut();
  line.close();
  expectRefusals();
});

test("a television channel without an end comes back after a long break, though it counts from 0 again", async () => {
  const seconds = 12;
  const parts = await Promise.all(
    ["320x180", "160x90"].map(async (size, index) => {
      // Two films of different size, so that the width of the picture tells which one is playing:
      // 320 before the break, 160 after it.
      const film = { path: join(app.dataDir, `${index}.ts`), seconds, size, video: { codec: "libx264" } } as const;
      return readFile(await makeTestMedia({ ...film, audio: [{ codec: "aac", language: "spa" }] }));
    }),
  );
  let state: "first" | "away" | "back" = "first";
  // The response is never ended, so the player sees a channel without an end. state is read at
  // each request and decides between the first film, a dropped connection and the second film.
  const origin = createHttpServer((_, response) => {
    if (state === "away") return response.destroy();
    response.writeHead(200, { "Content-Type": "video/mp2t" });
    // After the break less comes than was watched before
    response.write(state === "first" ? parts[0] : parts[1]!.subarray(0, parts[1]!.length / 2));
  }).listen(0, "127.0.0.1");
  await once(origin, "listening");
  const { port } = origin.address() as AddressInfo;
  expect(await watch(`http://127.0.0.1:${port}/channel.ts`)).toMatchObject(moving);
  state = "away";
  // Breaks the response that is still open; state was changed first, so whoever asks again is
  // turned away.
  origin.closeAllConnections();
  // At 0 the element has nothing left. Only then does the origin come back, so the return can't be
  // covered by what was buffered.
  await expect.poll(() => page.evaluate(() => playing.video.readyState)).toBe(0);
  state = "back";
  await expect.poll(() => page.evaluate(() => playing.video.videoWidth)).toBe(160);
  expect(await page.evaluate(() => playing.perceive(2))).toMatchObject(moving);
  await end();
  origin.closeAllConnections();
  origin.close();
  expectRefusals();
});

test("a stream plays on while its origin fails for a while", async () => {
  const folder = join(app.dataDir, "stream");
  await mkdir(folder, { recursive: true });
  const audio = [{ codec: "aac", language: "spa" }] as const;
  const format = { hls_time: 4, hls_playlist_type: "vod" };
  const film = { path: join(folder, "film.m3u8"), seconds: 100, video: { codec: "libx264" }, format } as const;
  await makeTestMedia({ ...film, audio: [...audio] });
  let refused = 0;
  let isFailing = false;
  const origin = createHttpServer(async (request, response) => {
    if (isFailing) refused++;
    // The path of the request is the name of a file in the folder. While the origin fails, even
    // the playlist is refused.
    response.writeHead(isFailing ? 503 : 200).end(isFailing ? "" : await readFile(join(folder, request.url!)));
  }).listen(0, "127.0.0.1");
  await once(origin, "listening");
  const { port } = origin.address() as AddressInfo;
  expect(await watch(`http://127.0.0.1:${port}/film.m3u8`)).toMatchObject(moving);
  isFailing = true;
  // Longer than one request is repeated for
  await page.evaluate(() => playing.perceive(8));
  // More than three refusals show that the player went on asking during the break and did not give
  // up after the first.
  expect(refused).toBeGreaterThan(3);
  isFailing = false;
  refused = 0;
  // The end of the first buffered range grows only when new parts arrive, so this tells a stream
  // that is fetched again from one that lives on its supply.
  const before = await page.evaluate(() => playing.video.buffered.end(0));
  await expect.poll(() => page.evaluate(() => playing.video.buffered.end(0))).toBeGreaterThan(before);
  expect(await page.evaluate(() => playing.perceive(1))).toMatchObject({
    frames: expect.toSatisfy((count) => count > 15),
  });
  await end();
  origin.close();
  expectRefusals();
});

test("a stream follows the line again once the sound in the picture's own parts was chosen again", async () => {
  const folder = join(app.dataDir, "sounds");
  const format = { hls_time: 4, hls_playlist_type: "vod" };
  // Both sounds belong to one group. The Spanish one has no URI, which in HLS means that it lies
  // in the picture's own parts, while the English one has a playlist of its own.
  const sound = `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="sound"`;
  const list = [
    "#EXTM3U",
    `${sound},NAME="Español",LANGUAGE="es",DEFAULT=YES`,
    `${sound},NAME="English",LANGUAGE="en",URI="${sample}/media/adaptive/audio-en/index.m3u8"`,
  ];
  for (const [height, rate] of [
    [180, 500_000],
    [360, 1_500_000],
  ] as const) {
    // 180 gives 320x180 and 360 gives 640x360. The same text names the folder, the size of the
    // film and the resolution in the playlist.
    const size = `${(height * 16) / 9}x${height}`;
    await mkdir(join(folder, size), { recursive: true });
    const film = {
      path: join(folder, size, "film.m3u8"),
      seconds: 100,
      size,
      video: { codec: "libx264" },
      format,
    } as const;
    await makeTestMedia({ ...film, audio: [{ codec: "aac", language: "spa" }] });
    const about = `BANDWIDTH=${rate},RESOLUTION=${size},CODECS="avc1.64001e,mp4a.40.2",AUDIO="sound"`;
    list.push(`#EXT-X-STREAM-INF:${about}`, `${size}/film.m3u8`);
  }
  await writeFile(join(folder, "film.m3u8"), list.join("\n"));
  const origin = createHttpServer(async ({ url }, response) => response.end(await readFile(join(folder, url!))));
  await once(origin.listen(0, "127.0.0.1"), "listening");
  await watch(`http://127.0.0.1:${(origin.address() as AddressInfo).port}/film.m3u8`);
  await page.evaluate(async () => {
    const { platform, textureId } = playing.controller;
    const limit = (height: number | null) =>
      platform.setTrackParameters(textureId!, { width: null, height, bitrate: null });
    // Holds the picture at 180 while the sounds change. After the limit is lifted, reaching 360
    // shows that the quality can rise again.
    await limit(180);
    await playing.controller.pause();
    await playing.perceive(2);
    // Goes to the sound with its own playlist and then back to the one in the picture's parts; the
    // way back is what this test is about.
    for (const index of [1, 0]) {
      await platform.setAudioTrack(textureId!, null, index);
      await playing.perceive(2);
    }
    await limit(null);
    await playing.controller.play();
    // What is buffered is soon over
    playing.video.playbackRate = 3;
  });
  await expect.poll(() => page.evaluate(() => playing.video.videoHeight)).toBe(360);
  await end();
  origin.close();
});

test("a live stream that is interrupted once more, soon after it came back, comes back again", async () => {
  let isFailing = false;
  const origin = createHttpServer(async ({ url }, response) => {
    // Passes the request on to the sample server, or refuses it without asking there. Only status
    // and content are handed on, no headers.
    const answer = isFailing ? new Response(null, { status: 503 }) : await fetch(sample + url!);
    response.writeHead(answer.status).end(Buffer.from(await answer.arrayBuffer()));
  }).listen(0, "127.0.0.1");
  await once(origin, "listening");
  const { port } = origin.address() as AddressInfo;
  expect(await watch(`http://127.0.0.1:${port}/media/live/master.m3u8`)).toMatchObject(moving);
  for (const interruption of ["first", "second"]) {
    isFailing = true;
    await page.evaluate(async () => {
      // What is buffered is soon over
      playing.video.playbackRate = 8;
      // Waits until the element has nothing left, so that each interruption really stops the film
      // before the origin returns.
      while (playing.video.readyState > HTMLMediaElement.HAVE_NOTHING) await playing.perceive(0.1);
    });
    isFailing = false;
    const fill = () => page.evaluate(() => playing.video.readyState);
    await expect.poll(fill, { message: interruption }).toBeGreaterThan(2);
    expect(await page.evaluate(() => playing.perceive(2))).toMatchObject(moving);
    // Half a minute later
    await page.evaluate(() => {
      // Moves the page's clock forward instead of waiting; timers keep their true pace. The
      // function is taken from the prototype, so the second round sets the same 30 seconds again
      // and does not add up to 60.
      const { now } = Performance.prototype;
      performance.now = () => now.call(performance) + 30_000;
    });
  }
  // Removes the own property, so later tests measure with the true clock.
  await page.evaluate(() => void Reflect.deleteProperty(performance, "now"));
  await end();
  origin.close();
  expectRefusals();
});

test.each([
  ["played as it is", "libx264"],
  ["converted", "libx265"],
] as const)("a stream that is %s goes on behind a part that is gone, but not behind many", async (_, codec) => {
  const folder = join(app.dataDir, codec);
  await mkdir(folder, { recursive: true });
  const format = { hls_time: 2, hls_playlist_type: "vod", hls_segment_type: "fmp4" };
  const film = { path: join(folder, "film.m3u8"), seconds: 24, video: { codec }, format };
  await makeTestMedia({ ...film, audio: [{ codec: "aac", language: "spa" }] });
  // 24 seconds in parts of 2 give film0 to film11. Part 2 is a single hole at about 4 seconds, and
  // part 11 is the last one. The pattern is read at each request, so it can be changed between two
  // films.
  let gone = /film(2|11)\.m4s$/;
  const origin = createHttpServer(async (request, response) => {
    // The address that the player gets is a mere redirect without an ending. Beneath /other lies
    // the same folder, so that prefix is taken off to find the file.
    if (request.url === "/film") return response.writeHead(302, { location: "/other/film.m3u8" }).end();
    const content = gone.test(request.url!) ? null : await readFile(join(folder, request.url!.replace("/other", "")));
    response.writeHead(content ? 200 : 404).end(content);
  }).listen(0, "127.0.0.1");
  await once(origin, "listening");
  const { port } = origin.address() as AddressInfo;
  const playOut = async () => {
    expect(await watch(`http://127.0.0.1:${port}/film`, { formatHint: "hls" })).toMatchObject(moving);
    const outcome = await page.evaluate(async () => {
      // Over in either way: at the end of the film, or with an error that is shown.
      const isOver = () => playing.events.includes("completed") || playing.controller.value.value.errorDescription;
      let position = 0;
      while (!isOver()) {
        // An element that was emptied after a failure reads 0; the last place seen is kept then.
        position = playing.video.currentTime || position;
        await playing.perceive(0.2);
      }
      return { position, hasFailed: playing.controller.value.value.errorDescription !== null };
    });
    await end();
    return outcome;
  };
  const whole = await playOut();
  // Past 21 seconds the film has crossed the hole and reached its last part, which is missing too,
  // without an error.
  expect(whole).toEqual({ position: expect.toSatisfy((seconds) => seconds > 21), hasFailed: false });
  // Seven parts in a row are gone, from about 6 seconds on. The film has to stop near that place,
  // before 8.5, and say that it failed.
  gone = /film[3-9]\.m4s$/;
  const broken = await playOut();
  expect(broken).toEqual({ position: expect.toSatisfy((seconds) => seconds < 8.5), hasFailed: true });
  origin.close();
  expectRefusals();
});

test("a film whose first picture is damaged plays all the same", async () => {
  const path = join(app.dataDir, "downloads", "damaged.mkv");
  await makeTestMedia({ path, seconds: 9, video: { codec: "libx264" }, audio: [{ codec: "aac", language: "spa" }] });
  const content = await readFile(path);
  const firstCluster = content.indexOf(Buffer.from("1f43b675", "hex"));
  // Spoils 2500 bytes, beginning 1500 behind the start of the first cluster, so the head of the
  // file and the cluster's own beginning stay whole. fill changes the buffer in place and answers
  // it.
  await writeFile(path, content.fill(0x5a, firstCluster + 1500, firstCluster + 4000));
  // Asks for fewer pictures than elsewhere, since those that hang on the damaged one may be
  // missing.
  expect((await watch(path)).frames).toBeGreaterThan(10);
  await end();
});

test("an address that runs out in mid-play is reported, and a new one carries on", async () => {
  const seconds = 10;
  const answer = await fetch(`${sample}/media/expiring/address?clip=viaje&seconds=${seconds}`);
  const { url } = (await answer.json()) as { url: string };
  // Starts to count here and is awaited only after the film was seen playing, so the time spent in
  // watch is part of the ten seconds.
  const runOut = wait(seconds * 1000);
  expect(await watch(sample + url)).toMatchObject(moving);
  await runOut;
  const outcome = await page.evaluate(async (address) => {
    const { controller, events } = playing;
    // Leads beyond what is buffered, so the player has to ask again at an address that has run out
    // by now.
    await controller.seekTo(600_000);
    // An element that was refused can't be listened to
    while (!events.includes("sourceAuthFailure")) await new Promise((resolve) => window.setTimeout(resolve, 50));
    // The new address is the lasting one of the same film, so the place of the seek exists there
    // too.
    const renewal = await controller.platform.renewDataSource(controller.textureId!, address, new Map());
    await playing.filled();
    const { frames } = await playing.perceive(3);
    return {
      renewal,
      moves: frames > 20,
      position: await controller.position(),
      error: controller.value.value.errorDescription,
    };
  }, longFilm);
  expect(outcome).toMatchObject({ renewal: "applied", moves: true, error: null });
  // The seek was made before the renewal; a place beyond it shows that the goal was kept and the
  // film went on from there.
  expect(outcome.position).toBeGreaterThan(600_000);
  await end();
  expectRefusals();
});
