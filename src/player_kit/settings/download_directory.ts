import { channelNames, type MethodChannel, PlatformError, platform } from "../../platform/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { missingFolder } from "../../torrents/engine/download_place.ts";
import { globalSettings } from "./global_settings.ts";

/** An open document that a download writes into. */
export interface SafDownloadTarget {
  readonly fd: number;
  readonly documentUri: string;
  readonly treeUri: string;
}

const ask: MethodChannel<typeof channelNames.player>["invoke"] = (method, ...args) =>
  platform()
    .channel(channelNames.player)
    .invoke(method, ...args);

/**
 * The folder for downloads: the requested one, else the one in the settings, else the public one. It is there and may
 * be written to; the user is asked to choose where that takes a permission.
 */
export async function resolveDownloadDirectory(requested: string | null = null): Promise<string> {
  const configured = (await globalSettings.load()).downloadDirectory;
  const candidate = requested ?? (await presentDownloadDirectory());
  const directory = await ensureDirectoryAccess(candidate);
  if (directory === candidate) return directory;
  const present = globalSettings.configuration.value;
  const isUsual = requested === null || requested === (configured ?? (await publicDownloadDirectory()));
  if (isUsual && present.downloadDirectory === configured) {
    await globalSettings.save({ ...present, downloadDirectory: directory });
  }
  return directory;
}

/** The one in the settings, else the public one, whether it can be used or not. */
export async function presentDownloadDirectory(): Promise<string> {
  return (await globalSettings.load()).downloadDirectory ?? (await publicDownloadDirectory());
}

/**
 * The application's own folder below the public downloads. It is made when it is missing, but the latter never are: while
 * their drive is unplugged, neither is there.
 */
export async function publicDownloadDirectory(): Promise<string> {
  const folderName = downloadFolderName(platform().package.displayName);
  const directory = await ask("getPublicDownloadDirectory", { folderName });
  if (typeof directory !== "string" || directory === "") {
    throw new Error("Android did not provide a Downloads directory.");
  }
  return directory;
}

/** For one below the public downloads, also of earlier. Names it to the user when it is missing. */
export async function requirePlainDirectory(directory: string): Promise<void> {
  await publicDownloadDirectory();
  if (!(await platform().files.status(directory))) throw missingFolder(directory);
}

/** Answers the folder to use, which is another one when the user had to choose. */
async function ensureDirectoryAccess(directory: string): Promise<string> {
  if (!isSafStoragePath(directory)) {
    await requirePlainDirectory(directory);
    return directory;
  }
  if ((await ask("hasDownloadDirectoryAccess", { directory })) === true) return directory;
  const picked = await pickDownloadDirectory(directory);
  if (picked === null) {
    throw new PlatformError(
      "saf_permission_cancelled",
      "Select a torrent download folder to allow Android to save files.",
    );
  }
  return picked;
}

/** Null when the user chose none. */
export async function pickDownloadDirectory(initialPath: string | null): Promise<string | null> {
  const answer = await ask("pickDownloadDirectory", { initialPath });
  return isJsonObject(answer) && typeof answer.uri === "string" ? answer.uri : null;
}

/** Also opens again what an earlier download left unfinished. */
export async function prepareSafDownloadTarget(
  directory: string,
  folderName: string,
  targetFileName: string | null,
): Promise<SafDownloadTarget | null> {
  const answer = await ask("prepareSafDownloadTarget", {
    directory,
    folderName,
    reuseIncomplete: true,
    targetFileName,
  });
  if (answer === null) return null;
  const { fd, documentUri, treeUri } = isJsonObject(answer) ? answer : {};
  if (!Number.isInteger(fd) || typeof documentUri !== "string" || typeof treeUri !== "string") {
    throw new TypeError("Invalid SAF download target response.");
  }
  return { fd: fd as number, documentUri, treeUri };
}

/** Whether a folder needs the platform's own way to write into it. */
export function isSafStoragePath(path: string): boolean {
  if (path.startsWith("content://")) return true;
  const plain = path.replaceAll("\\", "/").toLowerCase();
  return plain.startsWith("/storage/") && !plain.includes("/android/data/");
}

/** As the user knows a folder: the platform's own name for a granted one says nothing. */
export async function readableStoragePath(path: string): Promise<string> {
  if (!path.startsWith("content://")) return path;
  return platform()
    .channel(channelNames.folders)
    .invoke("locate", { uri: path })
    .catch(() => path);
}

/** A folder name that every file system takes. */
export function downloadFolderName(title: string): string {
  const name = title
    .trim()
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, "_")
    .replace(/\s+/g, "_")
    .replace(/[. ]+$/, "");
  return `downloads_${name || "Tarvix"}`;
}
