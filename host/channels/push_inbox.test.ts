/*
 * Plays the sender of push messages with real HTTP requests to a port of the test platform, and
 * looks at what arrives on the page's channel. The tests cover a platform without settings,
 * messages that are wrongly signed, old or repeated, topics without a subscription, and a port
 * that is taken at first.
 */
import { createHmac } from "node:crypto";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { expect, test } from "vitest";
import { channelNames } from "../../src/platform/index.ts";
import { createTestPlatform } from "../../src/platform/testing/index.ts";

/**
 * Port 0 lets the system choose. The server is closed before the number is answered, so that the
 * platform can listen there.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  await new Promise((closed) => server.close(closed));
  return port;
}

test("without a configuration there is no push", async () => {
  const { platform, close } = await createTestPlatform();
  const initialised = platform.channel(channelNames.push).invoke("initialise");
  await expect(initialised).rejects.toMatchObject({ code: "not_configured" });
  await close();
});

test("messages reach the page only when their sender knows the key, once, and for its topics", async () => {
  const pushPort = await freePort();
  const { platform, close } = await createTestPlatform({ settings: { pushKey: "key", pushPort } });
  const channel = platform.channel(channelNames.push);
  const received: unknown[] = [];
  platform.events(channelNames.push).listen({ data: (message) => received.push(message) });
  await channel.invoke("subscribe", { topic: "all" });

  // Signs the time and the body, joined by a dot, just as the inbox checks them. Another key or
  // time makes a message that has to be refused.
  const send = async (message: object, key = "key", time = Date.now()) => {
    const body = JSON.stringify(message);
    const signature = createHmac("sha256", key).update(`${time}.${body}`).digest("hex");
    const headers = { "X-Lumora-Time": String(time), "X-Lumora-Signature": signature };
    return (await fetch(`http://127.0.0.1:${pushPort}/`, { method: "POST", body, headers })).status;
  };
  const message = { id: "1", notification: { title: "a", body: "b" }, data: { url: "http://c" } };
  const now = Date.now();
  expect(await send({ topic: "all", ...message }, "key", now)).toBe(204);
  // No page has asked for messages so far
  await channel.invoke("initialise");
  // The same time and body give the same signature, so this counts as a repetition.
  expect(await send({ topic: "all", ...message }, "key", now)).toBe(403);
  expect(await send({ topic: "all", id: "2" }, "other")).toBe(403);
  // An hour old, while messages stay good for five minutes.
  expect(await send({ topic: "all", id: "3" }, "key", now - 3_600_000)).toBe(403);
  // Nobody subscribed to this topic. The sender still gets 204, but the page gets nothing.
  expect(await send({ topic: "tv", id: "4" })).toBe(204);
  // Only the first message came through, handed over by `initialise` and without its topic.
  expect(received).toEqual([message]);
  await close();
});

test("a port that is in use at the start is tried again by the next page", async () => {
  const other = createServer().listen(0);
  await once(other, "listening");
  const { port: pushPort } = other.address() as AddressInfo;
  const { platform, log, close } = await createTestPlatform({ settings: { pushKey: "key", pushPort } });
  const initialise = () => platform.channel(channelNames.push).invoke("initialise");
  // The attempt at the start has failed already. This call makes a new one, which fails too while
  // the other server holds the port.
  await expect(initialise()).rejects.toMatchObject({ code: "unavailable" });
  expect(log.join()).toContain("EADDRINUSE");
  await new Promise((closed) => other.close(closed));
  // Two calls at once have to share one attempt, or the second would find the port taken by the
  // first.
  await Promise.all([initialise(), initialise()]);
  await close();
});
