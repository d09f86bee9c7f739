/*
 * Compares a setting written through PersistentBox and a launched host with the same kind of write
 * made straight to a StoreFile in this process. connect opens the socket and sets the platform's
 * core library, after which the native core is started and the store opened. Both sides work in
 * one temporary folder, which is deleted at the end.
 */
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { WebSocket } from "ws";
import { StoreFile } from "../host/core/store/store_file.ts";
import { keptKeys } from "../host/server/secret.ts";
import { appCoreSignalHandlers, askCore, PersistentBox, startNativeCore } from "../src/core_bridge/index.ts";
import { createCoreLibrary } from "../src/platform/host_client/core_library.ts";
import { type Platform, setPlatform } from "../src/platform/index.ts";
import { ChannelPeer, type CoreFrame, SteadyWire } from "../src/shared/host_protocol/index.ts";
import { launchHost } from "../tests/host_process.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

/** A write through the box, over the real socket to a real host, answered when it is on disk. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const host = await launchHost(folder, { settings: { downloadFolder: join(folder, "downloads") } });
  try {
    const socket = await connect(host.address);
    await startNativeCore(appCoreSignalHandlers());
    const path = join(folder, "support", "store");
    const { initialized } = await askCore(
      "GetResourcesReq",
      { path, deviceParameter: 35, fixedParameter: 70 },
      "GetResourcesResp",
    );
    if (!initialized) throw new Error("The store did not open");

    const box = new PersistentBox();
    // Both sides count up the same number, so no write repeats the value that its store already
    // holds.
    let written = 0;
    const direct = new StoreFile(join(folder, "direct"));
    const [throughBox, onDatabase] = await compareTimes(
      300,
      async () => {
        if (!(await box.set("volume", ++written))) throw new Error("A write failed");
      },
      () => direct.setSetting("volume", { kind: "Float", value: ++written }),
    );
    socket.terminate();
    direct.close();
    return [
      {
        name: "write through the box against SQLite",
        ratio: throughBox / onDatabase,
        limit: 3,
        detail: `${throughBox.toFixed(2)} ms and ${onDatabase.toFixed(2)} ms for a write that is on disk`,
      },
    ];
  } finally {
    // The host goes first, since its files lie in the folder that is deleted next.
    await host.stop();
    await rm(folder, { recursive: true, force: true });
  }
}

async function connect(address: string): Promise<WebSocket> {
  const { origin, searchParams } = new URL(address);
  // Only the name and value before the first semicolon belong in a request; the rest are
  // attributes for the browser.
  const cookie = (await fetch(address)).headers.get("set-cookie")!.split(";")[0]!;
  const { page } = keptKeys(searchParams.get("key")!);
  // The page key travels as the WebSocket subprotocol. Replacing the first "http" also turns https
  // into wss.
  const socket = new WebSocket(`${origin.replace("http", "ws")}/link`, page, { origin, headers: { cookie } });
  // Replaced once the core library registers its listener. The peer gets an arrow function that
  // reads this variable for each frame, so it needn't be told of the change.
  let onCore: (frame: CoreFrame) => void = () => {};
  // Wire and peer need each other. The callback touches peer only when a message arrives, and by
  // then it is assigned.
  const wire = new SteadyWire((message) => peer.receive(message));
  const peer: ChannelPeer = new ChannelPeer(wire, { onCore: (frame) => onCore(frame), onFault: console.error });
  socket.on("open", () => wire.connect((data) => socket.send(data)));
  // The ws library hands over text as a buffer too, so isBinary has to decide which of them
  // becomes a string.
  socket.on("message", (data, isBinary) => wire.receive(isBinary ? (data as Buffer) : String(data)));
  await once(socket, "open");
  const core = createCoreLibrary({ peer, onCore: (listener) => (onCore = listener) });
  setPlatform({ core } as Partial<Platform> as Platform);
  return socket;
}
