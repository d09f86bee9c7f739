import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { networkInterfaces, tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Answer, listen } from "../../media/testing/served_media.ts";
import { jobClient } from "../testing/job_client.ts";
import { createCastGateway } from "./index.ts";

const lanAddress = Object.values(networkInterfaces())
  .flat()
  .find((entry) => entry?.family === "IPv4" && !entry.internal)!.address;
const film = Buffer.from(Array.from({ length: 5000 }, (_, index) => index % 251));
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-gateway-"));
  await writeFile(join(folder, "film.mp4"), film);
  await writeFile(join(folder, "a.srt"), "1\n00:00:01,000 --> 00:00:02,500\n<font color=red>Tom & <i>Ana</i></font>\n");
});
afterAll(() => rm(folder, { recursive: true }));

/** The gateway, and a receiver in the same network. */
function startGateway() {
  const log: string[] = [];
  const gateway = createCastGateway({
    resolvePath: async (path) => {
      if (!path.startsWith(folder)) throw new Error("forbidden");
      return path;
    },
    pathOfHandle: (handle) => (handle === 7 ? join(folder, "film.mp4") : null),
    log: (line) => log.push(line),
  });
  const page = jobClient(gateway.handlers);
  let requestId = 0n;
  const command = async (name: string, args: object) => {
    const message = { requestId: ++requestId, command: name, argsJson: JSON.stringify(args) };
    const answer = await page.ask("CastGatewayCommand", message, "CastGatewayResponse");
    return answer.ok ? JSON.parse(answer.payloadJson || "{}") : { failed: answer.errorCode, message: answer.message };
  };
  return { page, command, [Symbol.asyncDispose]: () => gateway.close() };
}

const request = { sourceKind: "remote", receiverAddress: lanAddress, headers: {} };

test("a local file is served in ranges on the network address, and nothing else is", async () => {
  await using gateway = startGateway();
  for (const source of [join(folder, "film.mp4"), "fd://7/film.mp4"]) {
    const args = { ...request, source, sourceKind: "localFile", mimeType: "video/mp4" };
    const { sessionId, url } = await gateway.command("expose", args);
    expect(new URL(url).hostname).toBe(lanAddress);
    const part = await fetch(url, { headers: { range: "bytes=1000-1009" } });
    expect([part.status, part.headers.get("content-range")]).toEqual([206, "bytes 1000-1009/5000"]);
    expect([part.headers.get("content-type"), part.headers.get("access-control-allow-origin")]).toEqual([
      "video/mp4",
      "*",
    ]);
    expect(Buffer.from(await part.arrayBuffer())).toEqual(film.subarray(1000, 1010));
    const head = await fetch(url, { method: "HEAD" });
    expect([head.status, head.headers.get("content-length")]).toEqual([200, "5000"]);
    for (const other of [".", "..", "../..", "l/subtitle-0", "../film.mp4"]) {
      expect((await fetch(new URL(other, url))).status).toBe(404);
    }
    expect(await gateway.command("release", { sessionId })).toEqual({});
    await expect(fetch(url)).rejects.toThrow();
  }
  expect(await gateway.command("expose", { ...request, source: "/etc/passwd", sourceKind: "localFile" })).toMatchObject({
    failed: "originFailed",
  });
});
