/*
 * Tests the media routes over real HTTP on this machine: films, streams, ranges, guarded and
 * expiring addresses and the torrent. The tests share one server and one media folder, so a film
 * made for one is there for the next. Films are opened with `Demuxer`, and `pictureAt` reads from
 * a decoded picture the time drawn into it, to be compared with the time it has in the file.
 */
import type { EventEmitter } from "node:events";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { AV_LOG_ERROR, Decoder, Demuxer, Log } from "node-av";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { readRange } from "./content.ts";
import { guardedReferer, mediaRoutes, readTimeMarks } from "./index.ts";

// Kept between runs: what is there need not be made again.
const media = mediaRoutes(".cache/sample", { makeAhead: false });
const server = createServer(async (request, response) => {
  const path = request.url!.split("?")[0]!;
  if (!(await media.handle(request, response, path))) response.writeHead(404).end();
});
/**
 * Known only once the server listens, as port 0 lets the system choose a free one.
 */
let address: string;

beforeAll(async () => {
  Log.setLevel(AV_LOG_ERROR);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  await media.close();
  // Connections kept alive would otherwise hold the server open.
  server.closeAllConnections();
  server.close();
});

const get = (path: string, headers: Record<string, string> = {}) => fetch(address + path, { headers });

/** The first picture after a jump: the second that it shows, where it stands in the file, and its light in rough. */
async function pictureAt(demuxer: Demuxer, seconds: number) {
  const stream = demuxer.video()!;
  await demuxer.seek(seconds);
  const decoder = await Decoder.create(stream);
  try {
    for await (const frame of decoder.frames(demuxer.packets(stream.index))) {
      if (!frame) continue;
      const [pixels] = frame.data!;
      // A line in memory can be longer than the picture is wide, so rows are found by this length
      // and not by the width.
      const [lineLength] = frame.linesize;
      const at = (x: number, y: number) =>
        pixels![Math.floor(y * frame.height) * lineLength! + Math.floor(x * frame.width)]!;
      // The small addition keeps a time such as 76.9999 from being rounded down to 76.
      const stands = Math.floor(Number(frame.pts) * (frame.timeBase.num / frame.timeBase.den) + 0.01);
      // 80 spots, ten across, all inside the picture: spot 0 is read at 0.05 across and 0.06 down,
      // spot 79 at 0.95 and 0.93.
      const light = Array.from({ length: 80 }, (_, spot) => at((0.5 + (spot % 10)) / 10, (0.5 + spot / 10) / 9));
      return { shown: readTimeMarks(at), stands, light };
    }
    throw new Error("no picture");
  } finally {
    decoder.close();
  }
}

describe("films", () => {
  it.each([
    { path: "films/bahia.mp4", seconds: 100, streams: "video audio:spa" },
    {
      path: "films/bahia.mkv",
      seconds: 100,
      streams: "video audio:spa audio:eng subtitle:spa subtitle:eng subtitle:spa subtitle:eng",
    },
    {
      path: "adaptive/master.m3u8",
      seconds: 120,
      streams: "audio:es subtitle:es audio:en subtitle:en video video video",
    },
    {
      path: "adaptive/manifest.mpd",
      seconds: 120,
      streams: "video video video audio:es audio:en subtitle:es subtitle:en",
    },
    {
      path: "encrypted/master.m3u8",
      seconds: 120,
      streams: "audio:es subtitle:es audio:en subtitle:en video video video",
    },
  ])("$path opens, and shows the time it is at", async ({ path, seconds, streams }) => {
    await get(`/media/${path}`, { range: "bytes=0-0" }); // made now, when it is missing
    const demuxer = await Demuxer.open(`${address}/media/${path}`);
    try {
      const found = demuxer.streams.map(({ codecpar, metadata }) => {
        // The order is that of FFmpeg's media types, from video as 0 to subtitle as 3.
        const kind = ["video", "audio", "data", "subtitle"][codecpar.codecType];
        const language = metadata?.get("language");
        return language && kind !== "video" ? `${kind}:${language}` : kind;
      });
      expect(found.join(" ")).toBe(streams);
      expect(Math.round(demuxer.duration)).toBe(seconds);
      const { shown, stands } = await pictureAt(demuxer, 77);
      expect(shown).toBe(stands);
      // 74 to 80 pass: a jump lands on a picture where decoding can begin, not on the exact second
      // asked for.
      expect(Math.abs(stands - 77)).toBeLessThan(4); // the length of a segment
    } finally {
      await demuxer.close();
    }
  });
});

it.each(["films/bahia.mp4", "adaptive/master.m3u8"])(
  "a title's %s begins with its own artwork, goes on with a scene that others share, and shows no time",
  async (path) => {
    const look = async (title: string, seconds: number) => {
      await get(`/media/${title}/${path}`, { range: "bytes=0-0" });
      const demuxer = await Demuxer.open(`${address}/media/${title}/${path}`);
      try {
        // Waits here, since a bare return would close the demuxer while the picture is still being
        // read.
        return await pictureAt(demuxer, seconds);
      } finally {
        await demuxer.close();
      }
    };
    const [first, second] = await Promise.all(
      ["film-5001-es", "film-5002-es"].map(async (title) => [await look(title, 4), await look(title, 61)] as const),
    );
    // At 4 seconds each title still shows its own artwork; at 61 both are in the shared scene, so
    // the light is equal at every spot.
    expect(first![0].light).not.toEqual(second![0].light);
    expect(first![1].light).toEqual(second![1].light);
    expect(first!.map(({ shown }) => shown)).toEqual([0, 0]);
  },
);

it.each([
  { header: undefined, range: "whole" },
  { header: "bytes=0-9", range: { from: 0, to: 9 } },
  { header: "bytes=90-", range: { from: 90, to: 99 } },
  { header: "bytes=90-500", range: { from: 90, to: 99 } },
  { header: "bytes=-5", range: { from: 95, to: 99 } },
  { header: "bytes=100-", range: "outside" },
  { header: "bytes=9-5", range: "whole" },
  { header: "bytes=0-1,5-6", range: "whole" },
])("$header of 100 bytes", ({ header, range }) => {
  // Ends are inclusive, so byte 99 is the last of 100 and an end of 500 is cut to it. A backward
  // range, or several at once, counts as none and gives the whole.
  expect(readRange(header, 100)).toEqual(range);
});

it("sends parts of a film, and only while the film is the same", async () => {
  const part = await get("/media/films/bahia.mp4", { range: "bytes=4-7" });
  // An MP4 file begins with the four bytes of its first box's size, then the box's type, here
  // `ftyp`.
  expect([part.status, await part.text()]).toEqual([206, "ftyp"]);
  expect(part.headers.get("content-range")).toMatch(/^bytes 4-7\/\d+$/);
  // A tag that doesn't match means that the film is another one by now, so the range is ignored
  // and the whole film comes.
  const other = await get("/media/films/bahia.mp4", { range: "bytes=4-7", "if-range": '"another"' });
  expect(other.status).toBe(200);
  await other.body?.cancel();
});

it("refuses an address whose time is over, and gives a new one", async () => {
  const address = async (seconds: number) =>
    (await (await get(`/media/expiring/address?clip=bahia&seconds=${seconds}`)).json()).url;
  expect((await get(await address(0))).status).toBe(403);
  expect((await get(await address(60), { range: "bytes=0-0" })).status).toBe(206);
});

it("gives the guarded stream to its own page only", async () => {
  expect((await get("/media/guarded/master.m3u8")).status).toBe(403);
  expect((await get("/media/guarded/master.m3u8", { referer: guardedReferer })).status).toBe(200);
});

it("offers its torrent to a peer on this machine", async () => {
  const magnet = await (await get("/media/torrent/paisajes.magnet")).text();
  const library = "webtorrent"; // declares no types
  const { default: WebTorrent } = await import(library);
  const folder = await mkdtemp(join(tmpdir(), "sample-torrent-"));
  // Peer search by DHT and on the local network, uTP and port mapping are all off, so the test
  // depends on none of them.
  const client = new WebTorrent({ dht: false, lsd: false, utp: false, natUpnp: false, natPmp: false });
  try {
    await new Promise<void>((resolve) =>
      client.add(magnet, { path: folder }, (torrent: EventEmitter) => torrent.once("done", resolve)),
    );
    const names = ["Alba en la sierra.mp4", "La bahía.es.srt", "La bahía.mp4"];
    expect((await readdir(join(folder, "Paisajes"))).sort()).toEqual(names);
  } finally {
    // Ended before its folder is removed, since the client may still hold files there.
    await new Promise((resolve) => client.destroy(resolve));
    await rm(folder, { recursive: true });
  }
});
