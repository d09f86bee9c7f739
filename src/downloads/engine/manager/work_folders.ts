import { platform } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";

/** What a download has fetched lies in a folder named by its id until the film is saved. */

const folderName = "lumora_web_downloads";
const mostAttempts = 4;
const firstWaitMs = 150;

const workRoot = () => `${platform().directories.support}/${folderName}`;
/** Where earlier versions kept them. */
const legacyRoot = () => `${platform().directories.temporary}/${folderName}`;

/** The folder of a download; it may not be there yet. */
export async function resolveWorkFolder(id: string): Promise<{ readonly path: string; readonly existed: boolean }> {
  const { files } = platform();
  const path = `${workRoot()}/${id}`;
  if (await files.status(path)) return { path, existed: true };
  const legacy = `${legacyRoot()}/${id}`;
  if (!(await files.status(legacy))) return { path, existed: false };
  try {
    await files.createFolder(workRoot());
    await files.rename(legacy, path);
    return { path, existed: true };
  } catch (error) {
    // The native core writes nowhere else, so this download begins again
    log(`[MediaDownload][${id}] no se pudo migrar el temporal: ${errorText(error)}`);
    return { path, existed: false };
  }
}

export async function deleteWorkFolders(id: string): Promise<void> {
  for (const root of [workRoot(), legacyRoot()]) await deleteFolder(`${root}/${id}`);
}

/** Deletes the folders of downloads that nobody knows any more. */
export async function sweepWorkFolders(isNeeded: (id: string) => boolean): Promise<void> {
  const { files } = platform();
  for (const root of [workRoot(), legacyRoot()]) {
    try {
      if (!(await files.status(root))) continue;
      for (const { kind, name } of await files.list(root)) {
        if (kind === "folder" && !isNeeded(name)) await deleteFolder(`${root}/${name}`);
      }
    } catch (error) {
      log(`[MediaDownload] no se pudieron revisar temporales huérfanos: ${errorText(error)}`);
    }
  }
}

/** Some systems keep a file for a moment after its process has ended. */
async function deleteFolder(path: string): Promise<void> {
  let fault: unknown = null;
  for (let attempt = 1; attempt <= mostAttempts; attempt++) {
    try {
      await platform().files.remove(path);
      return;
    } catch (error) {
      fault = error;
      await new Promise((resolve) => setTimeout(resolve, firstWaitMs * attempt));
    }
  }
  log(`[MediaDownload] no se pudo limpiar ${path}: ${errorText(fault)}`);
}
