import { expect, test } from "vitest";
import { createTestPlatform } from "../testing/index.ts";

test("calls reach platform code in the page first, then the host, and both can call the application", async () => {
  const { platform, hostPeer, close } = await createTestPlatform();
  hostPeer.handle("mixed", { both: () => "host", far: () => "host" });
  const local = platform.addPageChannel("mixed", { both: () => "page" });
  const channel = platform.channel("mixed");
  expect([await channel.invoke("both"), await channel.invoke("far")]).toEqual(["page", "host"]);
  await expect(channel.invoke("none")).rejects.toThrow("No method none");

  const stop = channel.handle({ pause: (text: string) => `paused ${text}` });
  expect([await local.call("pause", "a"), await hostPeer.call("mixed", "pause", "b")]).toEqual([
    "paused a",
    "paused b",
  ]);
  stop();
  await expect(local.call("pause")).rejects.toThrow("No method pause");
  await expect(hostPeer.call("mixed", "pause")).rejects.toThrow("No method pause");
  local.remove();
  expect(await channel.invoke("both")).toBe("host");
  await close();
});
