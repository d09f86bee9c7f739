import { channelNames, platform } from "../../../platform/index.ts";
import { digestOf } from "../../../shared/bytes/digest_of.ts";
import { pick, showSnackBar } from "../../../ui_kit/index.ts";

interface PickedTorrentFile {
  /** The path of the application's own copy. */
  readonly source: string;
  readonly displayName: string;
}

/** Null when the user chose none. */
export async function pickTorrentFile(): Promise<PickedTorrentFile | null> {
  const picked = await platform().channel(channelNames.player).invoke("pickMediaFile", { torrentOnly: true });
  if (!picked?.bytes || !picked.name?.toLowerCase().endsWith(".torrent")) {
    showSnackBar({ text: pick("Selecciona un archivo .torrent válido.", "Select a valid .torrent file.") });
    return null;
  }
  const { bytes, name } = picked;
  const { directories, files } = platform();
  const folder = `${directories.support}/tarvix_torrent_tasks`;
  const source = `${folder}/${digestOf("SHA-256", bytes)}.torrent`;
  if (!(await files.status(source))) {
    await files.createFolder(folder);
    await files.write(source, bytes, { flush: true });
  }
  return { source, displayName: name };
}
