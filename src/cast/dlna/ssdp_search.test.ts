/*
 * Feeds hand-made search answers to a running search through the host side of a test platform and
 * compares the addresses that come out with those expected. The same local address list serves the
 * search and the test, which lets one answer pose as the machine's own.
 */
import { expect, test, vi } from "vitest";
import { channelNames, setPlatform } from "../../platform/index.ts";
import { createTestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { SsdpSearch } from "./ssdp_search.ts";

test("another device can't have this machine ask its own services", async () => {
  setLogSink(null);
  const device = await createTestPlatform();
  setPlatform(device.platform);
  const found: string[] = [];
  const search = new SsdpSearch(({ href }) => found.push(href));
  await search.start();
  const [own] = await device.platform.channel(channelNames.discoverySockets).invoke("localAddresses");
  const told = [
    ["10.0.0.9", "http://127.0.0.1:631/printers"],
    ["10.0.0.9", "http://localhost/"],
    ["10.0.0.9", "http://10.0.0.9/tv.xml"],
    [own ?? "127.0.0.1", "http://127.0.0.1:8200/own.xml"],
  ] as const;
  for (const [sender, location] of told) {
    const text = `HTTP/1.1 200 OK\r\nLOCATION: ${location}\r\n\r\n`;
    // Socket 1 has to be one that the search has opened, because answers for other sockets are
    // dropped.
    device.hostPeer.emit(channelNames.discoveryAnswers, { socket: 1, sender, text });
  }
  // The last address told is awaited, so the earlier answers were emitted before it.
  await vi.waitFor(() => expect(found).toContain("http://127.0.0.1:8200/own.xml"));
  // Real devices may have answered as well
  const addresses = told.map(([, address]) => address);
  expect(addresses.map((address) => found.includes(address))).toEqual([false, false, true, true]);
  await search.stop();
  setPlatform(null);
  await device.close();
});
