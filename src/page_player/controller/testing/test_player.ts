/*
 * Builds real controllers whose engine is a `ScriptedPlayer` on a test platform.
 * `createTestPlayer` sets up the platform once, `open` may be called several times for several
 * controllers, and `close` ends them all. Call `close` after each use, since the platform and the
 * services are shared by the whole process.
 */
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform } from "../../../platform/testing/index.ts";
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { removeAll } from "../../../services/registry.ts";
import { setLogSink } from "../../../shared/log.ts";
import { defaultPlayerConfiguration, type TarvixConfiguration } from "../../configuration/player_configuration.ts";
import { TarvixController } from "../tarvix_controller.ts";
import { ScriptedPlayer } from "./scripted_player.ts";

const usual: TarvixConfiguration = { ...defaultPlayerConfiguration, autoPlay: true, restoreProgress: true };

/**
 * `more` is spread last, so it can replace any of the usual fields, even the type.
 */
export function film(url: string, more: Partial<TarvixDataSource> = {}): TarvixDataSource {
  return createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering, ...more });
}

/** Controllers over a scripted engine, with everything else real. */
export async function createTestPlayer() {
  setLogSink(null);
  const tested = await createTestPlatform();
  // Has to be done before the first controller is made, since that starts opening its source at
  // once.
  setPlatform(tested.platform);
  const engine = new ScriptedPlayer(tested.platform);
  const controllers: TarvixController[] = [];
  return {
    engine,
    platform: tested.platform,
    /** Notes the names of its events, but not those that time brings. */
    open(source: TarvixDataSource, more: Partial<TarvixConfiguration> = {}) {
      // The listener is added after the constructor has returned, so events posted during it are
      // not in the list.
      const events: string[] = [];
      const controller = new TarvixController({ ...usual, ...more }, source);
      controller.addEventsListener(({ type }) => type !== "progress" && events.push(type));
      controllers.push(controller);
      return { controller, events };
    },
    async close() {
      // Controllers go first, because `dispose` still uses the platform. One that a test has
      // disposed of already is no trouble: its second `dispose` returns at once.
      for (const controller of controllers) controller.dispose();
      removeAll();
      await tested.close();
    },
  };
}
