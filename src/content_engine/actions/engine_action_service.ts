/*
 * Receives the engine script's messages over the bridge and runs the action that each one names.
 * Listening begins when the service is built and lasts until `dispose`. Actions get the HTTP
 * client and the shared signal of open dialogs as their context.
 */
import { signal } from "@preact/signals";
import { addJsBridgeHandler } from "../../core_bridge/index.ts";
import { channelNames, platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { shortestDisplaySide } from "../../ui_kit/index.ts";
import { engineActions } from "./engine_actions.ts";

declare module "../../services/registry.ts" {
  interface Services {
    engineActionService: EngineActionService;
  }
}

/** Does what the engine script asks of the application. */
export class EngineActionService {
  readonly #state = find("appStateController");
  readonly #http = find("httpClient");
  readonly #stopListening = addJsBridgeHandler((payload) => this.#answer(payload));

  /** How many pages of the engine are open in dialogs. */
  readonly openPageDialogs = signal(0);

  /** "shortEdges" lets pictures reach under a display's notch. */
  async changeDisplayCutout(mode: "shortEdges" | "default"): Promise<void> {
    await platform().channel(channelNames.nativeUtilities).invoke("changeDisplayCutout", { modeCutout: mode });
  }

  async restoreOrientation(): Promise<void> {
    if (this.#state.isTv) return;
    // A display of 800 by 1280 may turn freely, one of 411 by 890 is held upright. A failure to
    // set it is ignored, so callers need not handle it.
    const isLarge = shortestDisplaySide() >= 600;
    await platform()
      .window.setOrientation(isLarge ? "all" : "portrait")
      .catch(() => undefined);
  }

  dispose(): void {
    this.#stopListening();
  }

  async #answer(payload: unknown): Promise<JsonObject | null> {
    // Null marks a message that is no action at all; an unknown action, or one without a result,
    // gets an empty object.
    if (!isJsonObject(payload) || payload.action !== "ActionMsg") return null;
    const name = String(payload.name);
    // Only the table's own entries count: an inherited name such as `toString` would otherwise be
    // found and called.
    if (!Object.hasOwn(engineActions, name)) return {};
    const data = isJsonObject(payload.data) ? payload.data : {};
    const context = { http: this.#http, openPageDialogs: this.openPageDialogs };
    return (await engineActions[name]!(data, context)) ?? {};
  }
}
