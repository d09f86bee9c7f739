import { join } from "node:path";
import { errorText } from "../../../src/shared/log.ts";
import type { FromCore } from "../../../src/shared/messages/index.ts";
import { ParallelLimit } from "../../../src/shared/parallel_limit.ts";
import type { CoreHandlers } from "../core.ts";
import { bootScript, ContractError } from "./boot/boot_script.ts";
import { KeptScripts } from "./boot/kept_scripts.ts";
import type { EngineScript } from "./boot/signed_script.ts";
import { BridgeCalls } from "./bridge_calls.ts";
import type { RuntimeLimits } from "./runtime/messages.ts";
import { EngineRuntime } from "./runtime/runtime.ts";
import { withShownAddresses } from "./shown_address.ts";

export interface EngineOptions {
  /** Address of the signed document that offers the engine script; empty when none is configured. */
  readonly engineUrl: string;
  /** Base64 of the SPKI form of an Ed25519 key. */
  readonly enginePublicKey: string;
  /** Of the application: scripts say which versions they work with. */
  readonly versionCode: number;
  log(line: string): void;
  readonly limits?: RuntimeLimits;
  /** Throws for a folder that the page may not choose. */
  resolveFolder(path: string): string;
}

export interface Engine {
  readonly handlers: Pick<
    CoreHandlers,
    "BootScriptReq" | "RejectScriptReq" | "JsInitReq" | "JsEvalReq" | "JsBridgeRes"
  >;
  close(): Promise<void>;
}

const defaultLimits: RuntimeLimits = { stretchMs: 5000, memoryBytes: 256 * 1024 * 1024 };

const noScript: Omit<FromCore["BootScriptRes"], "reason" | "detail"> = {
  ok: false,
  scriptId: 0n,
  name: "",
  note: "",
  extra: "",
};

/** Fetches, checks and runs the engine script. Nothing that the script does can harm the host. */
export function createEngine(options: EngineOptions): Engine {
  const bridge = new BridgeCalls();
  const runtimes = new Set<EngineRuntime>();
  let booted: EngineScript | null = null;
  let running: { readonly runtime: EngineRuntime; readonly script: EngineScript } | null = null;
  let closed = false;
  /** Started ahead, so that the first script finds it warm. */
  let prepared: EngineRuntime | null = prepareRuntime();

  // Scripts on disk, and runtimes, each change one after the other.
  const diskTurn = new ParallelLimit(1);
  const runtimeTurn = new ParallelLimit(1);

  function log(line: string): void {
    options.log(withShownAddresses(line));
    bridge.page?.log(line);
  }

  /** The page only knows that it didn't work; whoever writes the script finds the reason in the terminal. */
  function tellAuthor(text: string): void {
    options.log(`Engine script: ${withShownAddresses(text)}`);
  }

  function prepareRuntime(): EngineRuntime {
    if (closed) throw new Error("The engine is closed");
    const runtime = new EngineRuntime({
      limits: options.limits ?? defaultLimits,
      callApplication: (payload) => bridge.call(payload),
      log(text, isError) {
        tellAuthor(text);
        bridge.page?.log(`JS Console${isError ? " Error" : ""} ${text}`);
      },
    });
    runtimes.add(runtime);
    return runtime;
  }

  /** The old runtime serves until the new one works. */
  async function run(script: EngineScript): Promise<void> {
    const runtime = prepared && !prepared.stopped ? prepared : prepareRuntime();
    prepared = null;
    try {
      await runtime.load(script.code);
    } catch (error) {
      void runtime.stop();
      throw error;
    }
    running?.runtime.retire();
    running = { runtime, script };
    for (const old of runtimes) if (old.stopped) runtimes.delete(old);
  }

  function scriptsIn(storageDir: string, channel: string): KeptScripts {
    if (!/^[a-z0-9_-]{1,32}$/i.test(channel)) throw new Error("The channel's name can't be used");
    const folder = join(options.resolveFolder(storageDir), "engine_scripts", channel);
    return new KeptScripts(folder, channel, options.enginePublicKey, log);
  }

  return {
    handlers: {
      async BootScriptReq({ channel, storageDir, force }, connection) {
        bridge.connected(connection);
        let answer: FromCore["BootScriptRes"];
        try {
          const { engineUrl: url, enginePublicKey: publicKey, versionCode } = options;
          const boot = { url, publicKey, channel, versionCode, force, log };
          booted = await diskTurn.run(() => bootScript(scriptsIn(storageDir, channel), boot));
          const { id, name } = booted.offer;
          answer = { ok: true, scriptId: id, name, note: "", reason: "", detail: "", extra: "" };
        } catch (error) {
          const reason = error instanceof ContractError ? "contract" : "network";
          answer = { ...noScript, reason, detail: errorText(error) };
          tellAuthor(answer.detail);
        }
        connection.send("BootScriptRes", answer);
      },

      RejectScriptReq: ({ channel, storageDir, scriptId }) =>
        diskTurn.run(() => scriptsIn(storageDir, channel).reject(scriptId)),

      async JsInitReq({ restart }, connection) {
        bridge.connected(connection);
        let error = "";
        try {
          await runtimeTurn.run(async () => {
            if (!booted) throw new Error("There is no engine script to start");
            const serves = running && !running.runtime.stopped && running.script.offer.sha256 === booted.offer.sha256;
            if (restart || !serves) await run(booted);
          });
        } catch (fault) {
          error = errorText(fault) || "The engine did not start";
        }
        connection.send("JsInitRes", { ok: error === "", error });
      },

      async JsEvalReq({ id, code }, connection) {
        bridge.connected(connection);
        try {
          if (running?.runtime.stopped) {
            await runtimeTurn.run(async () => {
              if (running?.runtime.stopped) await run(running.script);
            });
          }
          if (!running) throw new Error("The engine is not running");
          const result = await running.runtime.evaluate(code);
          connection.send("JsEvalRes", { id, result, error: "" });
        } catch (error) {
          connection.send("JsEvalRes", { id, result: "", error: errorText(error) || "Error" });
        }
      },

      JsBridgeRes: (message, connection) => bridge.answered(message, connection),
    },

    async close() {
      closed = true;
      await Promise.all([...runtimes].map((runtime) => runtime.stop()));
    },
  };
}
