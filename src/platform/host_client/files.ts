/*
 * Offers the host's file calls as a file service, and splits contents that are larger than one
 * message part. Reading collects parts until a short one arrives; appending sends slices in order.
 * A large write goes through `append` into a temporary file, which is then renamed.
 */
import { channelNames } from "../../shared/channel_names.ts";
import { type FileCalls, largestFilePart } from "../../shared/channels/files.ts";
import type { Caller, PagePeer } from "../../shared/channels/index.ts";
import type { FileService } from "../files.ts";

export function createFileService(peer: PagePeer): FileService {
  const call: Caller<FileCalls> = (method, ...args) => peer.call(channelNames.files, method, ...args);
  const read: FileService["read"] = async (path, { start, end = Number.MAX_SAFE_INTEGER } = { start: 0 }) => {
    const parts: Uint8Array[] = [];
    for (let at = start; ; at += largestFilePart) {
      const asked = Math.min(end, at + largestFilePart);
      const part = await call("read", { path, start: at, end: asked });
      // A part shorter than the limit marks the end. If the limit were 4, a file of 10 bytes would
      // come as 4, 4 and 2, and one of 8 bytes would need a third, empty part. A single short part
      // is returned without copying.
      if (parts.length === 0 && part.length < largestFilePart) return part;
      parts.push(part);
      if (part.length < largestFilePart) return new Uint8Array(await new Blob(parts as BlobPart[]).arrayBuffer());
    }
  };
  const append: FileService["append"] = async (path, content, { flush = false } = {}) => {
    const bytes = bytesOf(content);
    // `at === 0` lets empty content through once, so that the host still gets a call.
    for (let at = 0; at === 0 || at < bytes.length; at += largestFilePart) {
      await call("append", { path, content: bytes.subarray(at, at + largestFilePart), flush });
    }
  };
  return {
    status: (path) => call("status", { path }),
    list: (path) => call("list", { path }),
    read,
    readText: async (path) => new TextDecoder().decode(await read(path)),
    async write(path, content, { flush = false } = {}) {
      const bytes = bytesOf(content);
      if (bytes.length <= largestFilePart) return call("write", { path, content: bytes, flush });
      // The counter keeps two writes to one path apart even within the same millisecond.
      const unfinished = `${path}.${Date.now()}-${++unfinishedFiles}.new`;
      try {
        await append(unfinished, bytes, { flush });
        await call("rename", { from: unfinished, to: path });
      } catch (error) {
        // A failed clean-up is swallowed, so the caller gets the error that stopped the write.
        await call("remove", { path: unfinished }).catch(() => {});
        throw error;
      }
    },
    append,
    createFolder: (path) => call("createFolder", { path }),
    rename: (from, to) => call("rename", { from, to }),
    copy: (from, to) => call("copy", { from, to }),
    remove: (path) => call("remove", { path }),
    setModified: (path, timeMs) => call("setModified", { path, timeMs }),
  };
}

let unfinishedFiles = 0;

function bytesOf(content: Uint8Array | string): Uint8Array {
  return typeof content === "string" ? new TextEncoder().encode(content) : content;
}
