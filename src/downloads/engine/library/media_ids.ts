/** Under these names the players remember a medium, wherever it is opened from; aliases are names of earlier versions. */

export function webDownloadMediaId(downloadId: string): string {
  return `media:web:${downloadId.trim()}`;
}

export function webDownloadAliasIds(downloadId: string): readonly string[] {
  return [`download:${downloadId.trim()}`, `library:web:${downloadId.trim()}`];
}

export interface TorrentKeys {
  readonly identityKey: string;
  readonly storageKey: string;
  /** Of its task. */
  readonly id: string;
}

export function torrentFileMediaId(fileIndex: number, { identityKey, storageKey, id }: TorrentKeys): string {
  const key = [identityKey, storageKey, id].map((text) => text.trim().toLowerCase()).find(Boolean);
  return `media:torrent:${key ?? "unknown"}:${fileIndex}`;
}

/** Of a path or the address of a document. */
export function deviceMediaId(path: string): string {
  return `media:device:${path.trim()}`;
}

export function libraryAliasIds(path: string): readonly string[] {
  return [`library:${path.trim()}`];
}

export function torrentMediaAliasIds(
  fileIndex: number,
  { identityKey, storageKey, id }: TorrentKeys,
): readonly string[] {
  const names = [
    ["torrent", identityKey],
    ["torrent", storageKey],
    ["library:torrent", id],
  ] as const;
  const aliases = names.flatMap(([prefix, key]) => (key.trim() ? `${prefix}:${key.trim()}:${fileIndex}` : []));
  return [...new Set(aliases)];
}
