export interface ZipEntry {
  /** With the folders before it. */
  readonly path: string;
  readonly isFolder: boolean;
  /** The length that the archive promises, in bytes; what comes out may have another one. */
  readonly size: number;
  readonly isEncrypted: boolean;
  readonly isCompressed: boolean;
  readonly content: Uint8Array;
}

const endRecord = { signature: 0x06054b50, length: 22, longestComment: 0xffff };
const entryRecord = { signature: 0x02014b50, length: 46 };
const localRecord = { signature: 0x04034b50, length: 30 };

/** What the directory of a ZIP archive lists, unpacked by nobody yet. Fails with a `RangeError` for a broken archive. */
export function* readZipEntries(bytes: Uint8Array): Generator<ZipEntry> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const end = findEnd(view);
  let at = view.getUint32(end + 16, true);
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (view.getUint32(at, true) !== entryRecord.signature)
      throw new RangeError("There is no entry where one should be");
    const [flags, method] = [view.getUint16(at + 8, true), view.getUint16(at + 10, true)];
    if (method !== 0 && method !== 8) throw new RangeError(`Nothing here unpacks method ${method}`);
    const lengths = [28, 30, 32].map((field) => view.getUint16(at + field, true)) as [number, number, number];
    const name = bytes.subarray(at + entryRecord.length, at + entryRecord.length + lengths[0]);
    const path = decodeName(name);
    yield {
      path,
      isFolder: /[\\/]$/.test(path),
      size: view.getUint32(at + 24, true),
      isEncrypted: (flags & 1) !== 0,
      isCompressed: method === 8,
      content: contentAt(bytes, view, view.getUint32(at + 42, true), view.getUint32(at + 20, true)),
    };
    at += entryRecord.length + lengths[0] + lengths[1] + lengths[2];
  }
}

/** The directory's own place stands at the end, before a comment of any length. */
function findEnd(view: DataView): number {
  const last = view.byteLength - endRecord.length;
  for (let at = last; at >= 0 && at >= last - endRecord.longestComment; at--) {
    if (view.getUint32(at, true) === endRecord.signature) return at;
  }
  throw new RangeError("This is no ZIP archive");
}

function contentAt(bytes: Uint8Array, view: DataView, at: number, length: number): Uint8Array {
  if (view.getUint32(at, true) !== localRecord.signature) throw new RangeError("An entry has no content");
  const start = at + localRecord.length + view.getUint16(at + 26, true) + view.getUint16(at + 28, true);
  if (start + length > bytes.length) throw new RangeError("The archive ends too early");
  return bytes.subarray(start, start + length);
}

/** Many archives have names in UTF-8 without saying so. */
function decodeName(name: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(name);
  } catch {
    return new TextDecoder("latin1").decode(name);
  }
}
