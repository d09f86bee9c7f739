import { setTimeout as wait } from "node:timers/promises";
import type { AdCalls } from "../../../src/shared/channels/ads.ts";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import { integerOr, listOrEmpty, objectOrEmpty, textOr } from "../../../src/shared/json/value_or_default.ts";

const longestWaitMs = 60_000;

/**
 * Ads of the owner's own: `apps` lists the known applications, `units` has for each ad unit what it shows, how long it
 * takes (`waitMs`) and whether it fails ("load" or "show").
 */
export function createAdHandlers(settings: unknown): Handlers<AdCalls> {
  const { apps, units } = objectOrEmpty(settings);
  return {
    initialise: ({ appId }) => listOrEmpty(apps).includes(appId),
    async load({ unitId }) {
      const all = objectOrEmpty(units);
      const unit = Object.hasOwn(all, unitId) ? objectOrEmpty(all[unitId]) : null;
      await wait(Math.min(Math.max(0, integerOr(unit?.waitMs, 0)), longestWaitMs));
      if (!unit || unit.failure === "load") throw new PlatformError("no_fill", "No ad is available");
      return {
        title: textOr(unit.title, ""),
        text: textOr(unit.text, ""),
        action: textOr(unit.action, ""),
        address: textOr(unit.address, ""),
        icon: textOr(unit.icon, ""),
        choices: textOr(unit.choices, ""),
        failsToShow: unit.failure === "show",
      };
    },
  };
}
