/** What the players remember a download from the web under, and the names of earlier versions for it. */

export function webDownloadMediaId(downloadId: string): string {
  return `media:web:${downloadId.trim()}`;
}

export function webDownloadAliasIds(downloadId: string): readonly string[] {
  return [`download:${downloadId.trim()}`, `library:web:${downloadId.trim()}`];
}
