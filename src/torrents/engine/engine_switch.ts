/*
 * Asks the core to prepare a running stream for another engine and waits for whichever comes
 * first: the ready status, an error for the session, or the timer. Errors and lateness give false
 * instead of throwing, so the caller can go on either way.
 */
import { send, signalStream } from "../../core_bridge/index.ts";
import { log } from "../../shared/log.ts";
import type { FromCore } from "../../shared/messages/index.ts";
import { toUnsigned } from "./stream_options.ts";
import type { PlaybackPlace } from "./stream_session.ts";

interface EngineSwitch extends PlaybackPlace {
  readonly sessionId: number;
  readonly bufferBytes: number;
  readonly timeoutMs: number;
  onStatus(status: FromCore["TorrentStatusSignal"]): void;
}

/** Ends when the core has the data that the next engine will read first; false when it gave up. */
export async function prepareEngineSwitch(wanted: EngineSwitch): Promise<boolean> {
  const { sessionId, position, duration, bufferBytes, timeoutMs, onStatus } = wanted;
  const outcome = Promise.withResolvers<boolean>();
  // Both listeners stand before the request is sent, so that a quick answer isn't missed.
  const stopStatus = signalStream("TorrentStatusSignal").listen((status) => {
    if (status.sessionId !== sessionId) return;
    onStatus(status);
    if (status.state === "engineSwitchReady") outcome.resolve(true);
  });
  const stopErrors = signalStream("TorrentErrorSignal").listen(({ id, message }) => {
    if (id !== sessionId) return;
    log(`Torrent engine-switch preparation skipped: ${message}`);
    outcome.resolve(false);
  });
  // The core gets the plain limit, and the extra second leaves its answer time to arrive: with
  // 5000, this gives up after 6000.
  const timer = setTimeout(() => {
    log("Torrent engine-switch preparation timed out; continuing switch.");
    outcome.resolve(false);
  }, timeoutMs + 1000);
  try {
    send("PrepareTorrentEngineSwitchSignal", {
      sessionId,
      positionMs: toUnsigned(position),
      durationMs: toUnsigned(duration),
      bufferBytes: toUnsigned(bufferBytes),
      timeoutMs: toUnsigned(timeoutMs),
    });
    return await outcome.promise;
  } finally {
    clearTimeout(timer);
    stopStatus();
    stopErrors();
  }
}
