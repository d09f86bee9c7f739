import { expect, test } from "vitest";
import { startServices } from "../../app/testing/running_services.ts";
import { type AppUpdateDecision, noAppUpdate } from "../../shared/app_update.ts";
import { ContentEngineStartup } from "./content_engine_startup.ts";

test("where no script is for this version, the start ends at the update that is offered", async () => {
  const none = { ok: false, scriptId: 0n, name: "", note: "", reason: "contract", detail: "", extra: "" };
  const services = await startServices({
    handlers: { BootScriptReq: (_, connection) => connection.send("BootScriptRes", none) },
  });
  const shown: unknown[] = [];
  const start = (update: AppUpdateDecision) =>
    new ContentEngineStartup({
      openStartRoute: () => {},
      decideAppUpdate: async () => update,
      showAppUpdate: (...update) => shown.push(update),
    }).runStartup();
  const update = { ...noAppUpdate, kind: "forced" } as const;
  await start(update);
  expect(shown).toEqual([[update, null]]);
  await expect(start(noAppUpdate)).rejects.toThrow("No engine script supports this version.");
  await services.close();
});
