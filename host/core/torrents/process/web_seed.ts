import { sep } from "node:path";
import type { LibraryTorrent, WebSeed } from "./library.ts";
import { filesIn, type TorrentContents } from "./torrent_contents.ts";

const answerMs = 60_000;

/** With the names that the torrent itself gives its files. */
type NamedFiles = Pick<LibraryTorrent, "info" | "files">;

/** Reads pieces from the files on the server, which has no padding. */
export function readFromServer(seed: WebSeed, torrent: NamedFiles, contents: TorrentContents): void {
  const readPart = async (index: number, offset: number, length: number) => {
    const bytes = new Uint8Array(length);
    const start = index * contents.pieceLength + offset;
    const files = filesIn(contents, start, start + length).filter(({ isPadding }) => !isPadding);
    await Promise.all(
      files.map(async (file) => {
        const from = Math.max(start, file.offset);
        const to = Math.min(start + length, file.offset + file.length);
        const part = bytes.subarray(from - start, to - start);
        await readRange(addressOfFile(seed.url, torrent, file.index), from - file.offset, part, file.length);
      }),
    );
    return bytes;
  };
  /** The library drops both answers when the later of two equal requests is answered first, and waits for them for ever. */
  const running = new Map<string, Promise<Uint8Array>>();
  seed.httpRequest = (index, offset, length, done) => {
    const key = `${index} ${offset} ${length}`;
    const part = running.get(key) ?? readPart(index, offset, length).finally(() => running.delete(key));
    running.set(key, part);
    part.then(
      (bytes) => done(null, bytes),
      (error) => done(error),
    );
  };
}

/** A folder's address takes the file's path; that of a lone file may be whole already. */
function addressOfFile(url: string, { info, files }: NamedFiles, index: number): string {
  if (!info?.files && !url.endsWith("/")) return url;
  const path = files[index]!.path.split(sep).map(encodeURIComponent).join("/");
  return `${url.replace(/\/$/, "")}/${path}`;
}

/** Fills `bytes` with what the file has from `start` on. */
async function readRange(url: string, start: number, bytes: Uint8Array, fileLength: number): Promise<void> {
  const response = await fetch(url, {
    headers: { range: `bytes=${start}-${start + bytes.length - 1}`, "accept-encoding": "identity" },
    signal: AbortSignal.timeout(answerMs),
  });
  const isAsked = response.status === 206 || (response.status === 200 && bytes.length === fileLength);
  if (!isAsked || !response.body) {
    await response.body?.cancel();
    throw new Error(`The web seed answered ${response.status}.`);
  }
  let at = 0;
  // Leaving early ends the transfer
  for await (const part of response.body) {
    if (at + part.length > bytes.length) throw new Error("The web seed sent too much.");
    bytes.set(part, at);
    at += part.length;
  }
  if (at < bytes.length) throw new Error("The web seed sent too little.");
}
