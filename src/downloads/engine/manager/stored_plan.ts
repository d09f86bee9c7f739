/*
 * Keeps the plan of a download as JSON in its work folder, so that a later attempt can take it up
 * again. A plan that is read back is handed out only if it belongs to the download and its paths
 * and names stay within bounds. Faults while reading are logged and answered with null, so the
 * caller can treat a broken plan like an absent one.
 */
import { platform } from "../../../platform/index.ts";
import {
  downloadTaskFromJson,
  downloadTaskToJson,
  type NativeMediaDownloadTask,
} from "../../../shared/downloads/download_task.ts";
import { isJsonObject, parseJson } from "../../../shared/json/ordered_json.ts";
import { errorText, log } from "../../../shared/log.ts";
import { planFilePath } from "../plan/media_download_planner.ts";

export async function storePlan(plan: NativeMediaDownloadTask, workFolder: string): Promise<void> {
  await platform().files.write(planFilePath(workFolder), JSON.stringify(downloadTaskToJson(plan)));
}

/** The next attempt asks the server again for what there is. */
export async function forgetStoredPlan(workFolder: string): Promise<void> {
  await platform()
    .files.remove(planFilePath(workFolder))
    .catch(() => {});
}

/** Null when there is none, or when it belongs to something else or leads out of the folder. */
export async function loadCachedPlan(id: string, workFolder: string): Promise<NativeMediaDownloadTask | null> {
  const { files } = platform();
  try {
    if (!(await files.status(planFilePath(workFolder)))) return null;
    const json = parseJson(await files.readText(planFilePath(workFolder)));
    if (!isJsonObject(json)) return null;
    const plan = downloadTaskFromJson(json);
    const { outputPath, outputFileName, resources } = plan;
    // The film's name must be a single part, while a resource may have folders in its name, such
    // as `subs/es.srt`. A plan without resources is refused too.
    const isOurs =
      plan.taskId === id &&
      resources.length > 0 &&
      isPlainName(outputFileName) &&
      [outputPath, ...resources.map(({ path }) => path)].every((path) => isInside(workFolder, path)) &&
      resources.every(({ fileName }) => isPlainPath(fileName));
    return isOurs ? plan : null;
  } catch (error) {
    log(`[MediaDownload][${id}] metadatos locales inválidos: ${errorText(error)}`);
    return null;
  }
}

function isInside(folder: string, path: string): boolean {
  // The slash is part of the prefix: for the folder `/w/1`, the path `/w/12/a` is refused, and so
  // is `/w/1/../2/a` because of its `..`.
  return path.startsWith(`${folder}/`) && isPlainPath(path.slice(folder.length + 1));
}

/**
 * A leading, trailing or doubled slash leaves an empty part after the split, which `isPlainName`
 * refuses.
 */
function isPlainPath(path: string): boolean {
  return path.split("/").every(isPlainName);
}

function isPlainName(name: string): boolean {
  return name !== "" && name !== "." && name !== ".." && !/[/\\\0]/.test(name);
}
