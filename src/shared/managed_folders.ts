/** The forms of the names that the application gives to the folders of its downloads. */
const generatedName =
  /^(btih_[0-9a-z]{32,40}|(torrent|source)_[0-9a-f]{64}|torrent_.+_[0-9a-z]{1,12}|media_.+_[^_]{8})$/;

/** Whether a file was saved by a torrent, and so may be anything that a stranger made. */
export function isFromTorrent(path: string): boolean {
  return path.split(/[\\/]/).some((name) => isManagedDownloadFolder(name) && !name.startsWith("media_"));
}

/** False for a user's own folder such as "source_code" or "media_old". */
export function isManagedDownloadFolder(name: string): boolean {
  return generatedName.test(name);
}
