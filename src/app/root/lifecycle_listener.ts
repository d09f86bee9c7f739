/*
 * Connects the platform's lifecycle events with the startup log and the persistent store. Leaving
 * the resumed state, handing over and a request to exit each flush the store. The exit request
 * also decides whether the application really ends.
 */
import { stopNativeCore } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { find, findOrNull } from "../../services/registry.ts";
import { channelNames } from "../../shared/channel_names.ts";
import { errorText, log } from "../../shared/log.ts";
import { recordLifecycle } from "../diagnostics/startup_log.ts";

/** Writes down when the application comes and goes, and saves the store whenever it may be ended. */
export function listenToLifecycle(): () => void {
  const { lifecycle, channel } = platform();
  const stops = [
    lifecycle.onChange((state) => {
      // "resumed" is logged as "ready"; the other states keep their names.
      recordLifecycle(state === "resumed" ? "ready" : state);
      if (state !== "resumed") void find("persistentBox").flush();
    }),
    lifecycle.onExitRequest(handleExitRequest),
    channel(channelNames.application).handle({ handOver: () => find("persistentBox").flush() }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/**
 * The flush is awaited first, so the data is written whichever answer follows. An active cast
 * gateway needs the process, so the exit is then cancelled, even if moving to the background
 * fails. The core is stopped only on a real exit.
 */
async function handleExitRequest(): Promise<"exit" | "cancel"> {
  recordLifecycle("exit_requested");
  await find("persistentBox").flush();
  if (findOrNull("castGateway")?.isActive) {
    recordLifecycle("exit_deferred_for_cast_gateway");
    const utilities = platform().channel(channelNames.nativeUtilities);
    await utilities.invoke("backgroundTaskForCast").catch((error) => {
      log(`Could not move the active Cast task to background: ${errorText(error)}`);
    });
    return "cancel";
  }
  await stopNativeCore();
  return "exit";
}
