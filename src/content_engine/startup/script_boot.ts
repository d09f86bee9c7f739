import { askCore, send } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

const channel = "stable";

export interface ScriptBootStatus {
  readonly ok: boolean;
  readonly scriptId: bigint;
  readonly name: string;
  /** "contract": there is no script for this version of the application. Null when `ok`. */
  readonly reason: "contract" | "network" | null;
  readonly detail: string;
}

/** Has the core fetch and check the engine script. */
export async function awaitBootScript(): Promise<ScriptBootStatus> {
  try {
    const request = { channel, storageDir: platform().directories.support, force: false };
    const answer = await askCore("BootScriptReq", request, "BootScriptRes", { timeoutMs: 60_000 });
    const reason = answer.reason === "contract" ? "contract" : "network";
    const { ok, scriptId, name, detail } = answer;
    return { ok, scriptId, name, detail, reason: ok ? null : reason };
  } catch {
    return { ok: false, scriptId: 0n, name: "", reason: "network", detail: "timeout" };
  }
}

/** Starts the script that the core holds. With `restart` the old runtime serves until the new one works. */
export async function initJsEngine(payload: string, restart: boolean): Promise<boolean> {
  if (!payload) {
    log("JS engine initialization ignored: empty payload.");
    return false;
  }
  try {
    const answer = await askCore("JsInitReq", { payload, restart }, "JsInitRes", { timeoutMs: 30_000 });
    if (!answer.ok) log(`JS engine initialization failed: ${answer.error}`);
    return answer.ok;
  } catch (error) {
    log(`JS engine initialization did not complete: ${errorText(error)}`);
    return false;
  }
}

/** The core serves another script from now on. */
export function rejectBootScript(scriptId: bigint): void {
  send("RejectScriptReq", { channel, storageDir: platform().directories.support, scriptId });
}
