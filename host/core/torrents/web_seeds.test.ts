/*
 * Downloads torrents from a local HTTP server and checks both the saved bytes and the paths that
 * were asked for. The download tests put bytes into `served`, let `writeTorrent` make a torrent
 * that points at the server, and fetch it through `page`, while the server notes each request in
 * `asked`. Both records are emptied after a test and the server listens anew before the next, so a
 * torrent has to be written within the test that uses it.
 */
import { createHash, randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTorrents, type Torrents } from "./index.ts";
import type { WebSeed } from "./process/library.ts";
import { readFromServer } from "./process/web_seed.ts";
import { TorrentPage } from "./testing/torrent_page.ts";

const pieceLength = 65_536;

let folder: string;
let torrents: Torrents;
let page: TorrentPage;
/** What the server has, by path. */
const served = new Map<string, Buffer>();
let asked: string[] = [];
const server = createServer(({ url, headers }, response) => {
  // Decoding happens once, so a file with `%41` in its name is found only if the request escaped
  // the percent sign as `%2541`. Sent bare it would turn into `A` and get a 404.
  const path = decodeURIComponent(url!);
  asked.push(path);
  const [, from, to] = /(\d+)-(\d+)/.exec(headers.range ?? "") ?? [];
  // A range includes its last byte but `subarray` excludes its end, hence the added one: `0-65535`
  // gives 65,536 bytes. Without a range both numbers are NaN, which counts as 0, and the body is
  // empty.
  const bytes = served.get(path)?.subarray(Number(from), Number(to) + 1);
  response.writeHead(bytes ? 206 : 404).end(bytes);
});

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-seeds-"));
  await once(server.listen(0, "127.0.0.1"), "listening");
  torrents = createTorrents({
    peers: "thisMachine",
    resolvePath: async (path) => path,
    pathOfHandle: () => null,
    log: () => {},
  });
  page = new TorrentPage(torrents, folder);
});

afterEach(async () => {
  await torrents.close();
  server.closeAllConnections();
  server.close();
  served.clear();
  asked = [];
  await rm(folder, { recursive: true });
});

/** Writes a torrent whose files each begin with a piece. */
async function writeTorrent(name: string, contents: Record<string, Buffer>, seeds: readonly string[]): Promise<string> {
  const files: object[] = [];
  const bytes: Buffer[] = [];
  for (const [path, content] of Object.entries(contents)) {
    // 300,000 bytes end 37,856 bytes into a fifth piece, which leaves 27,680 to fill. Content that
    // ends exactly on a boundary gets a whole piece of padding, never an empty one.
    const padding = Buffer.alloc(pieceLength - (content.length % pieceLength));
    files.push({ length: content.length, path: [path] });
    // Padding is an entry of its own, so the real files have the even indexes and padding the odd
    // ones.
    files.push({ attr: "p", length: padding.length, path: [".pad", `${padding.length}`] });
    bytes.push(content, padding);
  }
  const whole = Buffer.concat(bytes);
  const hashes: Buffer[] = [];
  // The padding is hashed like any content, and because of it the last piece is a full one too.
  for (let at = 0; at < whole.length; at += pieceLength) {
    hashes.push(
      createHash("sha1")
        .update(whole.subarray(at, at + pieceLength))
        .digest(),
    );
  }
  const info = { files, name, "piece length": pieceLength, pieces: Buffer.concat(hashes) };
  const { port } = server.address() as AddressInfo;
  const path = join(folder, `${name}.torrent`);
  await writeFile(path, encode({ info, "url-list": seeds.map((seed) => `http://127.0.0.1:${port}/${seed}/`) }));
  return path;
}

/**
 * Bencodes a value: 65536 becomes `i65536e`, and text is prefixed with its length in bytes, so `ñ`
 * counts as two. Dictionaries keep the order of their properties, though the format wants sorted
 * keys, so the objects passed in have to list theirs alphabetically.
 */
function encode(value: unknown): Buffer {
  if (typeof value === "number") return Buffer.from(`i${value}e`);
  if (typeof value === "string") return encode(Buffer.from(value));
  if (Buffer.isBuffer(value)) return Buffer.concat([Buffer.from(`${value.length}:`), value]);
  const isList = Array.isArray(value);
  // Flattening goes one level deep: it splits the pairs into key, value, key, value and leaves
  // values that are lists whole.
  const parts = isList ? value : Object.entries(value as object).flat();
  return Buffer.concat([Buffer.from(isList ? "l" : "d"), ...parts.map(encode), Buffer.from("e")]);
}

test("a server is enough for a torrent with padding, which is never shown or saved", async () => {
  const contents = {
    "a #1 ñ%41.mkv": randomBytes(300_000),
    "b.srt": Buffer.from("Hola"),
    "c.mkv": randomBytes(70_000),
  };
  for (const [name, content] of Object.entries(contents)) served.set(`/all/Films/${name}`, content);
  // Index 1 is padding and is asked for on purpose; 3 and 5 are padding that nobody asks for.
  const paths = await page.download(await writeTorrent("Films", contents, ["all"]), [0, 1, 2, 4]);
  const { files, totalSize } = await page.next("TorrentMetadataSignal");
  expect(files.map(({ index, name }) => [index, name])).toEqual([
    [0, "Films/a #1 ñ%41.mkv"],
    [2, "Films/b.srt"],
    [4, "Films/c.mkv"],
  ]);
  expect(totalSize).toBe(370_004n);
  // The padding still has its place in the answer, as an empty path, which the filter below drops
  // so that the rest line up with `contents`.
  expect(paths[1]).toBe("");
  const saved = await Promise.all(paths.filter(Boolean).map((path) => readFile(path)));
  expect(saved.every((content, index) => content.equals(Object.values(contents)[index]!))).toBe(true);
  expect((await readdir(join(folder, "downloads/Films"))).sort()).toEqual(Object.keys(contents));
});

test("a server with wrong bytes is left alone for that torrent, and used for others", async () => {
  const [film, other] = [randomBytes(2_000_000), randomBytes(200_000)];
  // The wrong bytes have the right length, so only the piece hashes can give them away.
  served.set("/old/One/a.mkv", randomBytes(film.length));
  served.set("/new/One/a.mkv", film);
  served.set("/old/Two/b.mkv", other);
  const [first] = await page.download(await writeTorrent("One", { "a.mkv": film }, ["old", "new"]), [0]);
  expect((await readFile(first!)).equals(film)).toBe(true);
  const isOld = (path: string) => path === "/old/One/a.mkv";
  // The film has 31 pieces, so a server asked again for each of them would go over this limit.
  expect(asked.filter(isOld).length).toBeLessThan(10);
  const [second] = await page.download(await writeTorrent("Two", { "b.mkv": other }, ["old"]), [0], { jobId: "two" });
  expect((await readFile(second!)).equals(other)).toBe(true);
});

test("two equal requests to a server are answered in their order, as the library needs it", async () => {
  const film = randomBytes(1000);
  served.set("/film.mkv", film);
  const { port } = server.address() as AddressInfo;
  // This `httpRequest` never calls back, so the answers below depend on what `readFromServer` does
  // with the seed.
  const seed: WebSeed = { url: `http://127.0.0.1:${port}/film.mkv`, httpRequest() {} };
  const file = {
    path: "film.mkv",
    length: film.length,
    offset: 0,
    index: 0,
    isVideo: true,
    isSubtitle: false,
    isPadding: false,
  };
  const contents = { name: "film.mkv", length: film.length, pieceLength, hashes: [], files: [file] };
  readFromServer(seed, { files: [file] }, contents);
  const answered: [number, boolean][] = [];
  for (const place of [1, 2]) {
    seed.httpRequest(0, 0, 1000, (_, bytes) => answered.push([place, film.equals(bytes!)]));
  }
  await expect
    .poll(() => answered)
    .toEqual([
      [1, true],
      [2, true],
    ]);
  // Both callbacks got the bytes, yet the server saw a single request.
  expect(asked).toEqual(["/film.mkv"]);
});

test("of thousands of servers that a torrent names only some are asked", async () => {
  const film = randomBytes(300_000);
  served.set("/0/Film/film.mkv", film);
  const seeds = Array.from({ length: 20_000 }, (_, number) => `${number}`);
  const [path] = await page.download(await writeTorrent("Film", { "film.mkv": film }, seeds), [0]);
  expect((await readFile(path!)).equals(film)).toBe(true);
  // Only server 0 has the film and the others answer 404, so the download succeeds only if that
  // one is among those asked. Each server has its own path, which makes distinct paths a count of
  // servers.
  expect(new Set(asked).size).toBeLessThanOrEqual(100);
});
