import { expect, test } from "vitest";
import { startApp } from "./harness.ts";

test("the page connects, keeps no secret in its address, and comes back after a host restart", async () => {
  const app = await startApp();
  const { page } = app;
  await page.waitForSelector("[data-connection=open]");
  expect(page.url()).toBe(`${app.host.origin}/`);
  await app.restartHost("SIGKILL");
  await page.reload();
  await page.waitForSelector("[data-connection=open]");
  await app.close();
});
