/*
 * Compares two ways of getting 200 pictures at once: straight from a plain HTTP server, and by
 * messages to the core over a socket. The core is given addresses on that same server, so both
 * ways should deliver the same bytes. `received` links the connection's callback to the batch
 * under way, so batches of the core must never overlap.
 */
import { once } from "node:events";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { Agent, createServer, get } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { type CoreHandlers, createCore } from "../host/core/core.ts";
import { createPictures } from "../host/core/pictures/index.ts";
import { fromCore, toCore } from "../src/shared/messages/index.ts";
import { connectToCore } from "./core_over_socket.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

const count = 200;
const rounds = 15;

/** 200 pictures asked for at once from the warm cache, over a socket, against the same files over plain HTTP. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const paths = Array.from({ length: count }, (_, index) => `/${index}.jpg`);
  // A plain black picture would compress to almost nothing; the noise gives each file a body worth
  // carrying.
  const noise = { type: "gaussian", mean: 128, sigma: 12 } as const;
  for (const path of paths) {
    const poster = sharp({ create: { width: 342, height: 513, channels: 3, background: "black", noise } });
    await writeFile(join(folder, path), await poster.jpeg().toBuffer());
  }
  const files = createServer(async (request, response) => response.end(await readFile(join(folder, request.url!))));
  await once(files.listen(0, "127.0.0.1"), "listening");
  const address = `http://127.0.0.1:${(files.address() as AddressInfo).port}`;

  const pictures = createPictures({ cacheFolder: join(folder, "cache") });
  const core = createCore(pictures.handlers as CoreHandlers, pictures.close);
  // Does nothing until a batch puts its own counter here.
  let received = (_length: number) => {};
  const connection = await connectToCore(core, ({ payload }) => {
    const { bytes, error } = fromCore.ImageResponse.fromBytes(payload);
    if (error) throw new Error(error);
    received(bytes.length);
  });

  // The 200 requests queue for 16 connections, which stay open between requests, so that plain
  // HTTP doesn't pay for a new connection each time.
  const agent = new Agent({ keepAlive: true, maxSockets: 16 });
  const overHttp = (path: string) =>
    new Promise<number>((resolve, reject) => {
      get(address + path, { agent }, (response) => {
        const chunks: Buffer[] = [];
        response.on("data", (chunk) => chunks.push(chunk));
        response.on("end", () => resolve(Buffer.concat(chunks).length));
      }).on("error", reject);
    });
  const allOverHttp = async () => (await Promise.all(paths.map(overHttp))).reduce((sum, length) => sum + length, 0);
  const allThroughCore = () =>
    new Promise<number>((resolve) => {
      let left = count;
      let sum = 0;
      // Set before the first request goes out, so no answer can miss it. Answers are counted, not
      // matched by `id`, so they may come in any order: `left` falls from 200 to 0, and the last
      // one resolves with the sum. If one never comes, the batch doesn't end.
      received = (length) => {
        sum += length;
        if (--left === 0) resolve(sum);
      };
      for (const [id, path] of paths.entries()) {
        // The posters are already 342 wide, so the width asked for is their own. The ids 0 to 199
        // repeat in each batch, which works because the batch before has been answered in full.
        const request = { id, url: address + path, width: 342, height: null, headers: null };
        connection.page.sendCore({
          name: "ImageRequest",
          payload: toCore.ImageRequest.toBytes(request),
          binary: new Uint8Array(),
        });
      }
    });

  try {
    const expected = await allOverHttp();
    // This first batch also fills the cache before anything is timed. Only the total number of
    // bytes is compared, not the content of each picture.
    if ((await allThroughCore()) !== expected) throw new Error("The pictures differ");
    // `compareTimes` waits for each batch before it starts the next, as `received` requires.
    const [httpMs, oursMs] = await compareTimes(rounds, allOverHttp, allThroughCore);
    const detail = `${count} pictures: ${oursMs.toFixed(1)} ms; plain HTTP: ${httpMs.toFixed(1)} ms`;
    return [{ name: "pictures from the warm cache against plain HTTP", ratio: oursMs / httpMs, limit: 2, detail }];
  } finally {
    connection.close();
    // The agent holds its idle connections open for reuse, so they have to be ended here.
    agent.destroy();
    files.closeAllConnections();
    files.close();
    // The cache lies inside `folder`, so the core is closed before the folder is removed.
    await core.close();
    await rm(folder, { recursive: true });
  }
}
