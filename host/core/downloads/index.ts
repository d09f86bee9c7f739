/*
 * Runs downloads on command and tells the page how they go. A start command parses and checks its
 * task, hands it to `runDownload` and turns every report into an event; a cancel command only
 * aborts, and the download's own end follows from that. Both meet in the `running` map, which lets
 * one download at a time work in the folder of an id. Closing aborts all of them and waits until
 * each has ended.
 */
import { DownloadFault, downloadFaults } from "../../../src/shared/downloads/download_faults.ts";
import { downloadTaskFromJson } from "../../../src/shared/downloads/download_task.ts";
import { parseJson } from "../../../src/shared/json/ordered_json.ts";
import { objectOrEmpty } from "../../../src/shared/json/value_or_default.ts";
import { type LineWatch, steadyLine } from "../../../src/shared/line_watch.ts";
import { errorText } from "../../../src/shared/log.ts";
import type { FromCore } from "../../../src/shared/messages/index.ts";
import { ParallelLimit } from "../../../src/shared/parallel_limit.ts";
import { FilmsFirst } from "../../web/films_first.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";
import { checkTask } from "./check_task.ts";
import type { DownloadReport } from "./messages.ts";
import { runDownload } from "./running_download.ts";

export interface DownloadsOptions {
  /** Holds a folder for each download, named by its id. Nothing is written elsewhere. */
  readonly workRoot: string;
  /** Default: one that never goes. */
  readonly line?: LineWatch;
  /** Default: there are none. */
  readonly films?: FilmsFirst;
}

export interface Downloads {
  readonly handlers: Pick<CoreHandlers, "MediaDownloadCommand">;
  close(): Promise<void>;
}

interface Running {
  /**
   * Also aborted when the connection or all downloads end, so it tells whether a new start may
   * take this one's place.
   */
  readonly cancelled: AbortController;
  readonly ended: Promise<void>;
}

const nothingYet: DownloadReport = {
  status: "started",
  message: "",
  note: "",
  waitsFor: null,
  downloadedBytes: 0,
  totalBytes: 0,
  completedResources: 0,
  totalResources: 0,
};

/** Downloads films from the web. A download ends with its page; the next one goes on from what is there. */
export function createDownloads({
  workRoot,
  line = steadyLine,
  films = new FilmsFirst(),
}: DownloadsOptions): Downloads {
  /** By the id of the record. */
  const running = new Map<string, Running>();
  const merging = new ParallelLimit(1);
  const closed = new AbortController();

  // `taskId` only goes back with the events; what is running is found by the id inside the
  // payload.
  async function start(taskId: bigint, payload: string, connection: CoreConnection): Promise<void> {
    // Kept so that the last report, also that of a failure, still shows how far the download got.
    let last = nothingYet;
    const report = (next: DownloadReport) => {
      last = next;
      if (next.note) connection.log(`Download: ${next.note}`);
      connection.send("MediaDownloadEvent", eventOf(taskId, next));
    };
    const { promise, resolve } = Promise.withResolvers<void>();
    const cancelled = new AbortController();
    let id: string | null = null;
    try {
      const task = downloadTaskFromJson(parseJson(payload));
      const before = running.get(task.taskId);
      // Thrown before `id` is set, so the `finally` below leaves the entry of the other download
      // alone.
      if (before && !before.cancelled.signal.aborted) throw new DownloadFault("running");
      id = task.taskId;
      // No `await` stands between the look into the map and this line, so two starts can't both
      // find the place empty. A third start finds this one and waits for it in turn.
      running.set(id, { cancelled, ended: promise });
      const signal = AbortSignal.any([cancelled.signal, connection.signal, closed.signal]);
      signal.addEventListener("abort", () => cancelled.abort());
      await checkTask(task, workRoot);
      // Two processes would spoil each other's files
      await before?.ended;
      report(nothingYet);
      await runDownload(task, signal, {
        merging,
        line,
        turns: films.turns,
        // Progress that comes after an abort is dropped; the end is reported below.
        onReport: (next) => !signal.aborted && report(next),
      });
      report({ ...last, status: signal.aborted ? "cancelled" : "completed", note: "" });
    } catch (error) {
      const code = error instanceof DownloadFault ? error.code : "failed";
      connection.log(`Download failed: ${errorText(error)}`);
      report({ ...last, status: "failed", message: downloadFaults[code][0], note: code });
    } finally {
      resolve();
      // A later start may have put its own entry here while this one was ending; that one has to
      // stay.
      if (id !== null && running.get(id)?.ended === promise) running.delete(id);
    }
  }

  return {
    handlers: {
      // A start is over only when its download is. Cancelling an id that isn't running does
      // nothing.
      async MediaDownloadCommand({ taskId, command, payload }, connection) {
        if (command === "start") await start(taskId, payload, connection);
        else if (command === "cancel") {
          const { taskId: id } = objectOrEmpty(parseJson(payload));
          running.get(String(id))?.cancelled.abort();
        } else throw new Error("unknown command");
      },
    },
    async close() {
      closed.abort();
      // The abort comes first, or this would wait for whole downloads.
      await Promise.all([...running.values()].map(({ ended }) => ended));
    },
  };
}

/**
 * Byte counts are rounded because `BigInt` throws on a fraction: 1536.5 becomes 1537n.
 */
function eventOf(taskId: bigint, report: DownloadReport): FromCore["MediaDownloadEvent"] {
  const { status, message, note, downloadedBytes, totalBytes, completedResources, totalResources, waitsFor } = report;
  return {
    taskId,
    note,
    status,
    flag: false,
    message,
    downloadedBytes: BigInt(Math.round(downloadedBytes)),
    totalBytes: BigInt(Math.round(totalBytes)),
    detail: "",
    progressJson: JSON.stringify({ completedResources, totalResources, waitsFor }),
  };
}
