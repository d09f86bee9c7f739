import { platform } from "../../../platform/index.ts";
import { digestOf } from "../../../shared/bytes/digest_of.ts";
import { errorText, log } from "../../../shared/log.ts";

/** The application's own copies of .torrent files: the user may delete or move the picked one. */

/** Answers the copy's path. */
export async function keepTorrentCopy(bytes: Uint8Array): Promise<string> {
  const { files } = platform();
  const copy = `${folder()}/${digestOf("SHA-256", bytes)}.torrent`;
  if (!(await files.status(copy))) {
    await files.createFolder(folder());
    await files.write(copy, bytes, { flush: true });
  }
  return copy;
}

/** Once no task needs it; what is no such copy stays. */
export async function removeTorrentCopy(source: string): Promise<void> {
  if (!source.startsWith(`${folder()}/`)) return;
  await platform()
    .files.remove(source)
    .catch((error) => log(`The copy of a .torrent file stays: ${errorText(error)}`));
}

function folder(): string {
  return `${platform().directories.support}/tarvix_torrent_tasks`;
}
