import { stopNativeCore } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { recordLifecycle } from "../diagnostics/startup_log.ts";

/** Writes down when the application comes and goes, and saves the store whenever it may be ended. */
export function listenToLifecycle(): () => void {
  const { lifecycle } = platform();
  const stops = [
    lifecycle.onChange((state) => {
      recordLifecycle(state === "resumed" ? "ready" : state);
      if (state !== "resumed") void find("persistentBox").flush();
    }),
    lifecycle.onExitRequest(handleExitRequest),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

export async function handleExitRequest(): Promise<"exit" | "cancel"> {
  recordLifecycle("exit_requested");
  await find("persistentBox").flush();
  await stopNativeCore();
  return "exit";
}
