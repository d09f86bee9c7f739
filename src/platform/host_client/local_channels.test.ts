/*
 * Runs a page channel and a host peer under the same name, and checks who answers in both
 * directions. Calls from the application prefer the page's handlers, method by method, while one
 * handler of the application hears both sides.
 */
import { expect, test } from "vitest";
import { channelNames } from "../../shared/channel_names.ts";
import { createTestPlatform } from "../testing/index.ts";

test("calls reach platform code in the page first, then the host, and both can call the application", async () => {
  const { platform, hostPeer, close } = await createTestPlatform();
  const name = channelNames.nativePlayer;
  hostPeer.handle(name, { renew: () => "host", minimize: () => "host" });
  // Only `renew` is taken over here, so `minimize` still ends up at the host.
  const local = platform.addPageChannel(name, { renew: () => "page" } as never);
  const channel = platform.channel(name);
  const renew = () => channel.invoke("renew", { uri: "", headers: {} });
  expect([await renew(), await channel.invoke("minimize")]).toEqual(["page", "host"]);
  // @ts-expect-error: the contract has no such method
  await expect(channel.invoke("none")).rejects.toThrow("No method none");

  const stop = channel.handle({ event: ({ type }) => `heard ${type}` });
  const ended = { type: "ended" } as const;
  expect([await local.call("event", ended), await hostPeer.call(name, "event", ended)]).toEqual([
    "heard ended",
    "heard ended",
  ]);
  // One call must withdraw the handler from both sides, which the next two checks confirm.
  stop();
  await expect(local.call("event", ended)).rejects.toThrow("No method event");
  await expect(hostPeer.call(name, "event")).rejects.toThrow("No method event");
  local.remove();
  // With the page's handlers gone, the same channel object reaches the host again.
  expect(await renew()).toBe("host");
  await close();
});
