import { mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import type { NativeMediaDownloadTask } from "../../../src/shared/downloads/download_task.ts";
import type { DownloadWait } from "../../../src/shared/downloads/download_wait.ts";
import { OriginConnections } from "../../media/relay/origin_request.ts";
import { endWhenTooLarge } from "../../memory_limit.ts";
import { moveFile } from "../../storage/move_file.ts";
import { isAboutLine, LentLine } from "../../web/lent_line.ts";
import type { DownloadReport, FromDownload, ToDownload } from "./messages.ts";
import { ResourceDownload } from "./resource_download.ts";

/*
 * The process that makes one download. It may be ended at any moment: what is on the disk tells the next one where to go
 * on. It ends with its host.
 */

const progressEveryMs = 400;

async function download(task: NativeMediaDownloadTask): Promise<void> {
  const line = new LentLine();
  let waitsFor: DownloadWait | null = null;
  let isFetching = false;
  const figures = () => ({
    downloadedBytes: resources.reduce((sum, { bytes }) => sum + bytes, 0),
    totalBytes: expectedBytes(task, resources),
    completedResources: resources.filter(({ isWhole }) => isWhole).length,
    totalResources: resources.length,
  });
  const report = (status: string, more: Partial<DownloadReport> = {}) => {
    const reason = waitsFor ?? (isFetching ? line.turns.waitsFor : null);
    send({ report: { status, message: "", note: "", waitsFor: reason, ...figures(), ...more } });
  };
  const options = {
    origin: { headers: task.headers, connections: new OriginConnections() },
    mayReuse: task.reuseExistingArtifacts,
    line,
    turns: line.turns,
    onRetry: (fault: DownloadFault) => report("retrying", { note: fault.message }),
    onWait(reason: DownloadWait | null) {
      waitsFor = reason;
      report("progress");
    },
  };
  const resources = task.resources.map((resource) => {
    mkdirSync(dirname(resource.path), { recursive: true });
    return new ResourceDownload(resource, options);
  });

  report("sizing");
  for (const resource of resources) await resource.prepare();
  report("sized");
  // Also when nothing comes: only so does the speed that is shown go down
  const timer = setInterval(() => report("progress"), progressEveryMs);
  isFetching = true;
  for (const resource of resources) {
    await resource.run();
    report("progress");
  }
  isFetching = false;
  clearInterval(timer);
  options.origin.connections.close();

  report("verifying");
  const parts = task.resources.filter(({ role }) => role !== "subtitle");
  const { checkMedia, mergeResources } = await import("./merge.ts");
  for (const download of resources) {
    if (!/^(video|audio)$/.test(download.resource.role)) continue;
    await checkMedia(download.resource).catch((error) => {
      download.discard();
      throw error;
    });
  }
  if (!task.mux) return;
  report("mux_waiting");
  await turnToMerge();
  report("muxing", { downloadedBytes: 0 });
  // The output may have the name of a part
  const merged = `${task.outputPath}.merged.tmp`;
  await mergeResources(parts, merged, (downloadedBytes, totalBytes) =>
    report("muxing", { downloadedBytes, totalBytes }),
  );
  await moveFile(merged, task.outputPath);
}

/** 0 while nothing tells; subtitles hardly count. */
function expectedBytes(task: NativeMediaDownloadTask, resources: readonly ResourceDownload[]): number {
  const sum = resources.reduce((total, { expectedBytes }) => total + expectedBytes, 0);
  const isKnown = resources.every(
    ({ resource, expectedBytes }) => expectedBytes > 0 || /subtitle/i.test(resource.role),
  );
  return isKnown ? sum : task.expectedBytes && Math.max(sum, task.expectedBytes);
}

function turnToMerge(): Promise<void> {
  return new Promise((resolve) => {
    process.on("message", (message) => !isAboutLine(message) && resolve());
    send({ wantsToMerge: true });
  });
}

function send(message: FromDownload): void {
  if (process.connected) process.send!(message);
}

function faultOf(error: unknown): DownloadFault {
  if (error instanceof DownloadFault) return error;
  const { code = "" } = error as NodeJS.ErrnoException;
  return new DownloadFault(/^E(NOSPC|DQUOT|FBIG)$/.test(code) ? "disk_full" : "failed", String(error));
}

endWhenTooLarge();
process.on("disconnect", () => process.exit(0));
process.once("message", async ({ task }: ToDownload) => {
  const end: FromDownload = await download(task).then(
    () => ({ end: null }),
    (error) => {
      const { code, message } = faultOf(error);
      return { end: { code, detail: message } };
    },
  );
  process.send!(end, () => process.exit(0));
});
