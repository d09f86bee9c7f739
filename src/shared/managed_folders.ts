/** The forms of the names that the application gives to the folders of its downloads. */
const generatedName =
  /^(btih_[0-9a-z]{32,40}|(torrent|source)_[0-9a-f]{64}|torrent_.+_[0-9a-z]{12}|media_.+_[0-9a-f]{8})$/;

/** An empty file in the folder of each download. Where the user keeps other things too, a name proves nothing. */
export const downloadMark = ".tarvix_download";

/** Whether a file was saved by a torrent, and so may be anything that a stranger made. */
export function isFromTorrent(path: string): boolean {
  return path.split(/[\\/]/).some((name) => isManagedDownloadFolder(name) && !name.startsWith("media_"));
}

/** False for most of a user's own folders, such as "source_code", but not for "media_fotos_20240101". */
export function isManagedDownloadFolder(name: string): boolean {
  return generatedName.test(name);
}
