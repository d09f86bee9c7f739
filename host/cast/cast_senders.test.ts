/*
 * Tests the cast commands through the channel of a test platform, as a device would call them. One
 * test covers the lending of a chosen file by number, the other the port that serves the test
 * video. Each attaches the senders to the host's peer first, and at its end detaches and closes
 * them before the device.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { channelNames } from "../../src/platform/index.ts";
import { createTestPlatform } from "../../src/platform/testing/index.ts";
import { networkAddresses } from "../web/own_addresses.ts";
import { createCastSenders } from "./index.ts";

test("a chosen document can be read by its number until it is given back, and no other file", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-lease-"));
  const path = join(folder, "film.mkv");
  await writeFile(path, "film");
  const device = await createTestPlatform({ settings: { userFolders: [folder] } });
  const { lentFiles, resolvePath, pathOfHandle } = device.host;
  const senders = createCastSenders({ lentFiles, resolvePath, log: () => {} });
  const detach = senders.attach(device.hostPeer);
  const { invoke } = device.platform.channel(channelNames.cast);
  try {
    const uri = await device.platform.channel(channelNames.folders).invoke("grant", { path, use: "file" });
    // Two leases of the same document, to show below that each has its own number and its own end.
    const [first, second] = [
      await invoke("openLocalFileLease", { uri }),
      await invoke("openLocalFileLease", { uri }),
    ] as { leaseId: string; fd: number }[];
    expect(await readFile(pathOfHandle(first!.fd)!, "utf8")).toBe("film");
    await invoke("closeLocalFileLease", first!);
    // Giving back the first lease ends that number alone; the second still leads to the file.
    expect([pathOfHandle(first!.fd), pathOfHandle(second!.fd)]).toEqual([null, path]);
    // None of these was granted: the file's real path in two forms, a made-up document, and a step
    // upwards from the granted one.
    for (const other of [`file://${path}`, path, "content://lumora/none/film.mkv", `${uri}/../secret`]) {
      expect(await invoke("openLocalFileLease", { uri: other }), other).toMatchObject({ ok: false });
    }
    // Nothing is connected, so playing is refused, but as something that may be tried again.
    expect(await invoke("play", { requestId: 1, generationId: 0 })).toMatchObject({
      ...{ ok: false, errorCode: "connectionLost", retryable: true },
    });
  } finally {
    detach();
    await senders.close();
    await device.close();
    await rm(folder, { recursive: true });
  }
});

test("the port that a receiver reads from is closed when the sending ends", async () => {
  const device = await createTestPlatform();
  const { lentFiles, resolvePath } = device.host;
  const senders = createCastSenders({ lentFiles, resolvePath, log: () => {} });
  const detach = senders.attach(device.hostPeer);
  const { invoke } = device.platform.channel(channelNames.cast);
  const stop = () => invoke("stopAirPlayVideoProducer");
  // Both ways to end it have to close the port: the command, and `end` with the port's number.
  // Each round starts a new probe.
  for (const end of [stop, (port: number) => senders.videos.end(port)]) {
    const { port } = (await invoke("startAirPlayVideoProbe")) as { port: number };
    const ask = () => fetch(`http://${networkAddresses()[0] ?? "127.0.0.1"}:${port}/`);
    // Even a 404 proves that something listens there. Without this, the failure below could also
    // come from a port that was never open.
    expect((await ask()).status).toBe(404);
    await end(port);
    await expect(ask()).rejects.toThrow("fetch failed");
  }
  detach();
  await senders.close();
  await device.close();
});
