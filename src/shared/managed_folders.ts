/** The forms of the names that the application gives to the folders of its downloads. */
const generatedName =
  /^(btih_[0-9a-z]{32,40}|(torrent|source)_[0-9a-f]{64}|torrent_.+_[0-9a-z]{1,12}|media_.+_[^_]{8})$/;

/** False for a user's own folder such as "source_code" or "media_old". */
export function isManagedDownloadFolder(name: string): boolean {
  return generatedName.test(name);
}
