/*
 * Runs a real local HTTP server and feeds discovery made-up search answers through the test
 * platform's channel. The server records each path it is asked for, so the final list shows which
 * descriptions were fetched, how often, and which were held back.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test, vi } from "vitest";
import { channelNames, setPlatform } from "../../platform/index.ts";
import { createTestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { RendererDiscovery } from "./renderer_discovery.ts";

test("each description is fetched once and few at a time, and never from this machine for another device", async () => {
  setLogSink(null);
  const asked: string[] = [];
  const server = createServer(({ url }, response) => {
    asked.push(url!);
    if (!url!.startsWith("/silent")) response.writeHead(404).end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const device = await createTestPlatform();
  setPlatform(device.platform);
  const discovery = new RendererDiscovery(device.platform.createHttpClient(), () => {});
  await discovery.start();

  const tell = (sender: string, location: string) => {
    const text = `HTTP/1.1 200 OK\r\nLOCATION: http://${location}\r\n\r\n`;
    device.hostPeer.emit(channelNames.discoveryAnswers, { socket: 1, sender, text });
  };
  // A sender elsewhere on the network points at this machine, by number and by name; neither
  // request may reach the server.
  tell("10.0.0.9", `127.0.0.1:${port}/printers`);
  tell("10.0.0.9", `localhost:${port}/printers`);
  // The query makes nine different silent addresses, but their sender gets one request at a time,
  // so only the first goes out. The television's address stays the same and is asked once.
  for (let answer = 0; answer < 9; answer++) {
    tell("127.0.0.1", `127.0.0.1:${port}/silent?${answer}`);
    tell("127.0.0.2", `127.0.0.1:${port}/television`);
  }
  // Waits behind /television for the same sender, whose 404 frees the place; the silent sender
  // doesn't hold it up.
  tell("127.0.0.2", `127.0.0.1:${port}/last`);
  await vi.waitFor(() => expect(asked).toContain("/last"));
  expect(asked.toSorted()).toEqual(["/last", "/silent?0", "/television"]);
  await discovery.stop();
  setPlatform(null);
  // The unanswered /silent request would otherwise keep the server from closing.
  server.closeAllConnections();
  server.close();
  await device.close();
});
