/*
 * Sends encoded messages to a whole host core, as a page would, and checks which folders it agrees
 * to use. The support folder and what lies below it are accepted, while other paths are refused
 * before anything is created there.
 */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type FromCore, fromCore, type ToCore, toCore } from "../src/shared/messages/index.ts";
import { createHostCore } from "./host_core.ts";
import { readSettings } from "./settings.ts";

test("a page has things kept in the application's own folder and nowhere else", async () => {
  const dataFolder = await mkdtemp(join(tmpdir(), "lumora-core-"));
  const supportFolder = join(dataFolder, "support");
  const settings = { ...readSettings(), engineUrl: "" };
  const core = createHostCore({
    settings,
    dataFolder,
    supportFolder,
    versionCode: 1,
    resolvePath: async (path) => path,
    pathOfHandle: () => null,
    log: () => {},
  });
  const ask = <A extends keyof FromCore>(name: keyof ToCore, message: object, expected: A) =>
    new Promise<FromCore[A]>((resolve) => {
      // Each question gets its own link, connected before the message is sent. Answers with other
      // names are ignored, so if the expected one never comes, the test runs into its time limit.
      const link = core.connect((answer) => {
        if (answer.name === expected) resolve(fromCore[expected].fromBytes(answer.payload) as FromCore[A]);
      });
      link.receive({ name, payload: toCore[name].toBytes(message as never), binary: new Uint8Array() });
    });
  const open = async (path: string) =>
    (await ask("GetResourcesReq", { path, deviceParameter: 35, fixedParameter: 70 }, "GetResourcesResp")).initialized;

  // The second path begins with the support folder's text but leads out of it through `..`, the
  // third is relative, and the last is the support folder's parent.
  const outside = [join(dataFolder, "elsewhere"), `${supportFolder}/../elsewhere`, "support", dataFolder];
  for (const path of outside) {
    expect(await open(path)).toBe(false);
    const boot = { channel: "stable", storageDir: path, force: false };
    expect((await ask("BootScriptReq", boot, "BootScriptRes")).detail).toContain("outside the folders");
  }
  expect(await readdir(dataFolder)).not.toContain("elsewhere");
  expect([await open(supportFolder), await open(join(supportFolder, "more"))]).toEqual([true, true]);
  await core.close();
  await rm(dataFolder, { recursive: true });
});
