import { basename, dirname, join, resolve, sep } from "node:path";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import type { NativeMediaDownloadTask } from "../../../src/shared/downloads/download_task.ts";
import { checkBelow, pathBelow } from "../../channels/allowed_paths.ts";

const roles = ["video", "audio", "muxSubtitle", "subtitle"];
/** Files that tell how far a download is, here and in the application. */
const reserved = /(\.tmp|\.resume\.json|^\.download-plan\.json)$/i;

/**
 * Refuses a task that would write anywhere but in the folder of its own download, or one file over another. It may have
 * been kept in a file that somebody changed.
 */
export async function checkTask(task: NativeMediaDownloadTask, root: string): Promise<void> {
  const { taskId, outputPath, resources, mux } = task;
  if (!/^[\w-][\w.-]*$/.test(taskId)) throw new DownloadFault("bad_plan", "its id is no name of a folder");
  const folder = join(root, taskId);
  const paths = resources.map(({ path }) => path);
  for (const path of [outputPath, ...paths]) {
    // The application joins paths with "/" everywhere.
    const isPlain = path.replaceAll("/", sep) === resolve(path);
    if (!isPlain || !pathBelow(folder, path) || reserved.test(basename(path)))
      throw new DownloadFault("bad_plan", "a file lies outside the folder of the download");
    await checkBelow(dirname(root), path).catch(() => {
      throw new DownloadFault("bad_plan", "a link leads out of the folder of the download");
    });
  }
  const names = new Set(paths.map((path) => path.toLowerCase()));
  if (names.size !== paths.length) throw new DownloadFault("bad_plan", "two files share a name");
  if (resources.some(({ role }) => !roles.includes(role))) throw new DownloadFault("bad_plan", "unknown role");
  if (!resources.some(({ role }) => role === "video")) throw new DownloadFault("bad_plan", "there is no video");
  const sameName = resources.find(({ path }) => path.toLowerCase() === outputPath.toLowerCase());
  if (mux ? sameName?.role === "subtitle" : sameName?.role !== "video") {
    throw new DownloadFault("bad_plan", "the film has no place of its own");
  }
}
