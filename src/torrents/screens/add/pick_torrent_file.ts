/*
 * Asks the platform for a .torrent file, keeps a copy of its bytes and returns that copy's path
 * with the file's name.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import { pick, showSnackBar } from "../../../ui_kit/index.ts";
import { keepTorrentCopy } from "../../engine/tasks/torrent_copies.ts";

interface PickedTorrentFile {
  /** The path of the application's own copy. */
  readonly source: string;
  readonly displayName: string;
}

/** Null when the user chose none. */
export async function pickTorrentFile(): Promise<PickedTorrentFile | null> {
  const picked = await platform().channel(channelNames.player).invoke("pickMediaFile", { torrentOnly: true });
  // A cancelled choice, a file without bytes and a wrong ending are treated alike: message, then
  // null.
  if (!picked?.bytes || !picked.name?.toLowerCase().endsWith(".torrent")) {
    showSnackBar({ text: pick("Selecciona un archivo .torrent válido.", "Select a valid .torrent file.") });
    return null;
  }
  const { bytes, name } = picked;
  return { source: await keepTorrentCopy(bytes), displayName: name };
}
