/*
 * Runs the whole picture job, with a real cache folder and a local web service whose `asked` list
 * shows what was really fetched. Each test gets a new folder and service; calling `start` again
 * within a test acts as the next run on the same folder. Pictures are made in memory, so that
 * their sizes and formats are known exactly.
 */
import { randomBytes } from "node:crypto";
import { mkdtemp, readdir, rm, stat, writeFile } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { afterEach, beforeEach, expect, test } from "vitest";
import { PictureCache } from "../../storage/picture_cache.ts";
import { jobClient } from "../testing/job_client.ts";
import { type WebService, webService } from "../testing/web_service.ts";
import { createPictures } from "./index.ts";

const plain = (width: number, height: number, alpha = 1) =>
  sharp({ create: { width, height, channels: 4, background: { r: 200, g: 30, b: 30, alpha } } });
/**
 * `/turned.jpg` is stored as 800 by 400 but shown as 400 by 800. `/endless.svg` nests 50 groups,
 * each with a filter of 50 noise steps over the whole area: a short text that takes very long to
 * draw.
 */
const files: Record<string, Uint8Array | string> = {
  "/wide.jpg": await plain(800, 400).jpeg().toBuffer(),
  // Stored on its side, as cameras do.
  "/turned.jpg": await plain(800, 400).jpeg().withMetadata({ orientation: 6 }).toBuffer(),
  "/clear.png": await plain(300, 300, 0).png().toBuffer(),
  "/drawing.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="30"><rect width="9" height="9"/></svg>',
  "/endless.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="2000" height="2000"><filter id="f">${'<feTurbulence baseFrequency="0.5" numOctaves="9"/>'.repeat(
    50,
  )}</filter>${'<g filter="url(#f)">'.repeat(50)}<rect width="2000" height="2000"/>${"</g>".repeat(50)}</svg>`,
  "/page.html": "<html>Not found, but politely</html>",
  "/empty": "",
};

let folder: string;
let service: WebService;
const running: { close(): Promise<void> }[] = [];

/**
 * Compared with undefined, since `/empty` is an empty text that has to be answered with 200.
 */
const serve = (address: URL, response: ServerResponse) => {
  const file = files[address.pathname];
  response.writeHead(file === undefined ? 404 : 200).end(file);
};
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-pictures-"));
  service = await webService((address, response, request) => {
    // Without the right referer the path falls through to `serve`, which doesn't know it and
    // answers 404.
    if (address.pathname === "/guarded.jpg" && request.headers.referer === "https://site.example/") {
      response.end(files["/wide.jpg"]);
    } else serve(address, response);
  });
  running.push(service);
});
afterEach(async () => {
  // In reverse, the pictures close before the service they fetch from. Only then can the folder
  // go, as closing also ends the cache's work in it. Runs that a test closed itself are closed
  // once more here.
  for (const one of running.splice(0).reverse()) await one.close();
  await rm(folder, { recursive: true });
});

function start(cacheLimitBytes?: number) {
  const pictures = createPictures({ cacheFolder: folder, cacheLimitBytes });
  running.push(pictures);
  const { ask } = jobClient(pictures.handlers);
  let id = 0;
  const get = (path: string, width: number | null = null, height: number | null = null, headers = new Map()) =>
    ask("ImageRequest", { id: ++id, url: new URL(path, service.url).href, width, height, headers }, "ImageResponse");
  return { get, close: pictures.close };
}

// Columns: path, widest, highest and the size expected. For 800 by 400 within 500 by 100 the
// height decides: a quarter gives 200 by 100. Within 5000 by 5000 nothing is enlarged. The turned
// picture counts as 400 by 800 and so becomes 50 by 100.
test.each<[string, number | null, number | null, [number, number]]>([
  ["/wide.jpg", null, null, [800, 400]],
  ["/wide.jpg", 200, null, [200, 100]],
  ["/wide.jpg", 500, 100, [200, 100]],
  ["/wide.jpg", 5000, 5000, [800, 400]],
  ["/turned.jpg", 100, 100, [50, 100]],
  ["/clear.png", 60, 90, [60, 60]],
  ["/drawing.svg", null, null, [60, 30]],
])("%s within %s by %s", async (path, width, height, size) => {
  const { error, bytes } = await start().get(path, width, height);
  expect(error).toBeNull();
  const { autoOrient, format } = await sharp(bytes).metadata();
  expect([autoOrient.width, autoOrient.height]).toEqual(size);
  expect(format).not.toBe("svg");
  if (path === "/clear.png") expect((await sharp(bytes).stats()).isOpaque).toBe(false);
});

test("what is no picture, or can't be had, is answered with an error", async () => {
  const { get } = start();
  // In turn: text, no bytes, a 404, an address that isn't of the web, and a port where no server
  // is expected.
  const wrong = ["/page.html", "/empty", "/missing.jpg", "file:///etc/hostname", "http://127.0.0.1:1/a.jpg"];
  for (const path of wrong) {
    const { error, bytes } = await get(path, 100);
    expect(error, path).toMatch(/./);
    expect(bytes).toHaveLength(0);
  }
  // Only a fitted picture is written, so failures leave nothing in the cache.
  expect(await readdir(folder)).toEqual([]);
});

test("drawings that take for ever hold up no other picture, and end", async () => {
  const { get } = start();
  // Two widths are two names, so the drawings aren't joined into one load and take both drawing
  // turns.
  const widths = [1990, 2000];
  // Answers come as they are ready.
  const answers = await Promise.all([...widths.map((width) => get("/endless.svg", width)), get("/wide.jpg", 50)]);
  // The list is in the order of arrival: the JPEG, asked for last, comes first, and both drawings
  // then fail at their time limit.
  expect(answers.map(({ error }) => error === null)).toEqual([true, false, false]);
  // Works only if the ended drawings gave their turns back.
  expect((await get("/drawing.svg")).error).toBeNull();
});

test("a picture of many bytes is packed anew, also one that is kept already", async () => {
  // Random pixels hardly compress: 1500 × 1500 × 3 are 6.75 million bytes, so the PNG stays far
  // above 2 MB. At a wanted width of 2000 it fits by its sides, and the bytes alone are the reason
  // to pack it.
  const heavy = await sharp(randomBytes(1500 * 1500 * 3), { raw: { width: 1500, height: 1500, channels: 3 } })
    .png()
    .toBuffer();
  files["/heavy.png"] = heavy;
  const first = start();
  const { bytes } = await first.get("/heavy.png", 2000);
  expect(bytes.length).toBeLessThan(2 * 1024 * 1024);
  await first.close();
  const [name] = await readdir(folder);
  // Puts the heavy picture in place of the packed one under the same name, as if it had been kept
  // that way.
  await writeFile(join(folder, name!), heavy);
  expect((await start().get("/heavy.png", 2000)).bytes.length).toBeLessThan(2 * 1024 * 1024);
  // Asked for once in both runs: the second one packed the kept file.
  expect(service.asked).toEqual(["/heavy.png"]);
});

test("headers are sent, and pictures fetched with others are other pictures", async () => {
  const { get } = start();
  expect((await get("/guarded.jpg")).error).toMatch(/404/);
  const headers = new Map([
    ["Referer", "https://site.example/"],
    ["Connection", "close"],
  ]);
  // `Connection` isn't passed on, while the referer opens the guarded path.
  expect((await get("/guarded.jpg", null, null, headers)).error).toBeNull();
  // The picture kept a moment ago must not answer this request, as the headers are part of its
  // name.
  expect((await get("/guarded.jpg")).error).toMatch(/404/);
});

test("a picture is fetched once, also by the next run", async () => {
  const first = start();
  // The second request comes while the first is still loading and shares its result. The later
  // ones are served from disk.
  const [one, two] = await Promise.all([first.get("/wide.jpg", 50), first.get("/wide.jpg", 50)]);
  expect(one.bytes).toEqual(two.bytes);
  await first.get("/wide.jpg", 50);
  await first.close();
  expect((await start().get("/wide.jpg", 50)).bytes).toEqual(one.bytes);
  expect(service.asked).toEqual(["/wide.jpg"]);
});

test("pictures are kept also after the cache was cleared", async () => {
  const cache = new PictureCache(folder, 1000);
  const name = "a".repeat(64);
  expect(await cache.read(name)).toBeNull();
  // The cache has already used the folder, so the write has to cope with its absence.
  await rm(folder, { recursive: true });
  cache.write(name, new Uint8Array(8));
  // `write` returns without a promise; closing is what waits for the file to be there.
  await cache.close();
  expect(await readdir(folder)).toEqual([name]);
});

test("the cache keeps within its size and drops what was used longest ago, and only what is its own", async () => {
  // Files of somebody else in the same folder. Two of them are 20 times a picture's size, so
  // counting them would leave no room within the limit of nine pictures.
  const photos = ["beach.jpg", "empty.jpg", "trip.2023-2024.new"];
  for (let number = 0; number < 12; number++) files[`/n${number}.jpg`] = files["/wide.jpg"]!;
  const size = files["/wide.jpg"]!.length;
  for (const name of photos) await writeFile(join(folder, name), new Uint8Array(name === "empty.jpg" ? 0 : size * 20));
  const first = start(size * 9);
  for (let number = 0; number < 12; number++) {
    await first.get(`/n${number}.jpg`);
    // Using the first picture after each new one keeps it among the latest, although it is the
    // oldest by fetching.
    await first.get("/n0.jpg");
  }
  await first.close();
  const names = await readdir(folder);
  expect(names).toEqual(expect.arrayContaining(photos));
  const kept = names.filter((name) => !photos.includes(name)).map((name) => stat(join(folder, name)));
  // Without wanted sizes the small JPEG is kept unchanged, so nine files of exactly `size` fill
  // the limit: number 0 and the latest eight, 4 to 11.
  expect((await Promise.all(kept)).map((file) => file.size)).toEqual(Array(9).fill(size));

  service.asked.length = 0;
  const next = start(size * 9);
  // Number 1 comes last because fetching it writes to the full cache, which may push out another.
  for (const path of ["/n0.jpg", "/n11.jpg", "/n1.jpg"]) await next.get(path);
  expect(service.asked).toEqual(["/n1.jpg"]);
});
