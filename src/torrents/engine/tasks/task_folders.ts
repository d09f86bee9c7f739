import { channelNames, platform } from "../../../platform/index.ts";
import { cleanFileName } from "../../../shared/clean_file_name.ts";
import { percentDecoded } from "../../../shared/web_address.ts";

/** A task's files lie in its own folder of a download directory, under their paths inside the torrent. */

const longestName = 72;
const keyLength = 12;
const managedPrefixes = ["btih_", "torrent_", "source_", "media_"];

export function torrentFolderName(displayName: string, identityKey: string): string {
  const name = cleanFileName(displayName.replace(/\.torrent$/i, ""));
  const short = [...name].slice(0, longestName).join("").trimEnd() || "Torrent";
  const key = identityKey.slice(identityKey.indexOf("_") + 1).slice(0, keyLength);
  return `torrent_${short}${key && `_${key}`}`;
}

/** For a torrent that got no name from the user. */
export function defaultTorrentDisplayName(source: string): string {
  const address = URL.parse(source);
  const given = address?.searchParams.get("dn")?.trim();
  if (given) return given;
  const path = address?.pathname.includes("/") ? address.pathname : source.replaceAll("\\", "/");
  const last = path.split("/").at(-1)!;
  return last.trim() === "" ? "Torrent" : percentDecoded(last);
}

interface TaskFolder {
  readonly directory: string;
  readonly folderName: string;
  /** Whether the directory needs the platform's own way to reach it. */
  readonly isGranted: boolean;
}

/** Answers the bytes that became free. */
export async function deleteManagedTorrentFolder({ directory, folderName, isGranted }: TaskFolder): Promise<number> {
  if (!managedPrefixes.some((prefix) => folderName.startsWith(prefix))) {
    throw new RangeError("folderName: Not a managed torrent directory");
  }
  if (/[\\/]/.test(folderName)) throw new Error("Torrent download path escaped its managed root.");
  const channel = platform().channel(channelNames.player);
  if (isGranted) return (await channel.invoke("deleteSafTorrentDownload", { directory, folderName })) ?? 0;
  const { files } = platform();
  const path = `${directory}/${folderName}`;
  if (!(await files.status(path))) return 0;
  const size = await channel.invoke("getAllocatedPathSize", { path });
  await files.remove(path);
  return size;
}

/** Where a finished file is now; null when it is gone. A size below 1 accepts any length. */
export async function resolveSafTorrentFile(
  { directory, folderName, isGranted }: TaskFolder,
  { fileName, expectedSize, preferredUri }: { fileName: string; expectedSize: number; preferredUri: string },
): Promise<string | null> {
  if (isGranted) {
    const request = { directory, folderName, fileName, expectedSize, preferredUri };
    return platform().channel(channelNames.player).invoke("resolveSafDownloadFile", request);
  }
  for (const path of [preferredUri, `${directory}/${folderName}/${fileName}`]) {
    const status = path === "" ? null : await platform().files.status(path);
    if (status?.kind === "file" && (expectedSize < 1 || status.size === expectedSize)) return path;
  }
  return null;
}
