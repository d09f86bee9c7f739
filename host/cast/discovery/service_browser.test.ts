/*
 * Tests `ServiceBrowser` against a small mDNS device that runs in the same process and answers
 * over real sockets. The device gives out just the records asked for, so the browser has to put a
 * service together from several answers.
 */
import { createSocket } from "node:dgram";
import createMulticastDns from "multicast-dns";
import { afterEach, expect, test, vi } from "vitest";
import { type FoundService, ServiceBrowser } from "./service_browser.ts";

/**
 * What a test has opened; emptied after each test, so that nothing is closed twice.
 */
const open: (() => void)[] = [];
afterEach(() => {
  for (const close of open.splice(0)) close();
});

/**
 * The process number keeps test runs on the same machine from finding each other's devices.
 */
const type = `_lumora-test-${process.pid}._tcp.local`;

/** A device that tells no more than it is asked for. */
function startDevice(name: string) {
  const socket = createSocket({ type: "udp4", reuseAddr: true });
  const dns = createMulticastDns({ interface: "127.0.0.1", bind: "0.0.0.0", socket });
  open.push(() => dns.destroy());
  const instance = `${name}.${type}`;
  const host = `${name}.local`;
  // A lifetime of 0 is how mDNS says that a service is leaving.
  const pointer = (ttl: number) => ({ name: type, type: "PTR" as const, ttl, data: instance });
  const records = [
    pointer(120),
    { name: instance, type: "SRV" as const, ttl: 120, data: { target: host, port: 8009 } },
    { name: instance, type: "TXT" as const, ttl: 120, data: ["id=1", "Fn=Salón=2", "nonsense"] },
    { name: host, type: "A" as const, ttl: 120, data: "10.1.2.3" },
  ];
  // With a TTL of 0, multicast packets don't leave this machine.
  dns.on("ready", () => socket.setMulticastTTL(0));
  dns.on("query", ({ questions }) => {
    const answers = records.filter((record) =>
      questions.some((question) => question.name === record.name && question.type === record.type),
    );
    if (answers.length > 0) dns.respond({ answers });
  });
  return { leave: () => dns.respond({ answers: [pointer(0)] }) };
}

test("a device that answers piece by piece is found whole, stays known without a search, and goes when it says so", async () => {
  let found: readonly FoundService[] = [];
  const browser = new ServiceBrowser({
    type,
    onChange(services) {
      found = services;
    },
    log: () => {},
  });
  open.push(() => browser.stop());
  const device = startDevice("tv");
  browser.start();
  // Names of facts come out in lower case, the text is split at its first equals sign only, and an
  // entry without one is dropped.
  const whole = [{ instance: `tv.${type}`, address: "10.1.2.3", port: 8009, facts: { id: "1", fn: "Salón=2" } }];
  await vi.waitFor(() => expect(found).toEqual(whole));
  browser.stop();
  expect(browser.services).toEqual(whole);
  browser.start();
  await vi.waitFor(
    () => {
      // Sent anew at each try, as a goodbye that comes before the browser listens again would be
      // lost.
      device.leave();
      expect(found).toEqual([]);
    },
    { interval: 200 },
  );
});
