/*
 * Runs a real HTTP service and a UDP socket on this machine and tries to reach both through the
 * guarded functions, once for each scope. A table of addresses then checks where the two block
 * lists end. The guards replace global functions, so the originals are put back between scopes and
 * after each test.
 */
import dgram, { createSocket } from "node:dgram";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { localNetwork, thisMachine } from "../../../web/blocked_addresses.ts";
import { guardRequests } from "./guarded_requests.ts";

const { fetch } = globalThis;
function unguard() {
  Object.assign(globalThis, { fetch });
  Object.assign(dgram, { createSocket });
}
afterEach(unguard);

test("a torrent reaches the services of this machine only where its peers may be nowhere else", async () => {
  const asked: string[] = [];
  const service = createServer(({ url }, response) => {
    asked.push(url!);
    if (url === "/away") response.writeHead(302, { Location: "http://10.255.255.1:1/" }).end();
    else response.end("done");
  });
  await once(service.listen(0, "127.0.0.1"), "listening");
  const { port } = service.address() as AddressInfo;
  const datagrams = createSocket("udp4", () => asked.push("datagram"));
  datagrams.bind(port, "127.0.0.1");
  await once(datagrams, "listening");

  const answers = async (scope: "anywhere" | "thisMachine") => {
    // Each scope starts from the original functions, not from those that the scope before left
    // behind.
    unguard();
    guardRequests(scope);
    const sender = dgram.createSocket("udp4");
    const sent = new Promise((resolve) => sender.send("hello", port, "localhost", resolve));
    const paths = [`127.0.0.1:${port}/announce`, `localhost:${port}/film.mp4`, `127.0.0.1:${port}/away`];
    const found = paths.map((path) => globalThis.fetch(`http://${path}`).then((answer) => answer.text(), String));
    const all = [...(await Promise.all(found)), String(await sent)];
    sender.close();
    return all.map((answer) => (/ERR_IP_BLOCKED|is blocked|unreachable/.test(answer) ? "refused" : answer));
  };
  expect(await answers("anywhere")).toEqual(["refused", "refused", "refused", "refused"]);
  expect(asked).toEqual([]);
  expect(await answers("thisMachine")).toEqual(["done", "done", "refused", "null"]);
  await vi.waitFor(() => expect(asked.toSorted()).toEqual(["/announce", "/away", "/film.mp4", "datagram"]));
  service.close();
  datagrams.close();
});

test.each([
  ["127.8.9.1", "machine"],
  ["0.0.0.0", "machine"],
  ["::1", "machine"],
  ["::ffff:127.0.0.1", "machine"],
  ["192.168.255.254", "network"],
  ["::ffff:10.255.255.254", "network"],
  ["fe80::ffff", "network"],
  ["172.32.0.1", "internet"],
  ["2001:4860::1", "internet"],
])("%s is in reach of the %s", (address, place) => {
  const version = address.includes(":") ? "ipv6" : "ipv4";
  const blocked = [thisMachine, localNetwork].map((list) => list.check(address, version));
  expect(blocked).toEqual([place === "machine", place !== "internet"]);
});
