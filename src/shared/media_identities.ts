/** What progress and choices are remembered under for media that lie on the device. */

interface TorrentKeys {
  readonly identityKey: string;
  readonly storageKey: string;
  readonly id: string;
}

export function torrentFileMediaId(fileIndex: number, { identityKey, storageKey, id }: TorrentKeys): string {
  const key = [identityKey, storageKey, id].map((text) => text.trim()).find((text) => text !== "") ?? "unknown";
  return `media:torrent:${key.toLowerCase()}:${fileIndex}`;
}

/** The names that the file had, or has where it is streamed. */
export function torrentMediaAliasIds(fileIndex: number, { identityKey, storageKey, id }: TorrentKeys): string[] {
  const named = [
    ["torrent", identityKey],
    ["torrent", storageKey],
    ["library:torrent", id],
  ] as const;
  const ids = named.filter(([, key]) => key.trim() !== "").map(([kind, key]) => `${kind}:${key.trim()}:${fileIndex}`);
  return [...new Set(ids)];
}

/** Takes a path or the address of a document. */
export const deviceMediaId = (place: string) => `media:device:${place.trim()}`;
export const libraryAliasIds = (place: string) => [`library:${place.trim()}`];
