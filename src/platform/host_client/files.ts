import { channelNames, largestFilePart } from "../../shared/channel_names.ts";
import type { ChannelPeer } from "../../shared/host_protocol/index.ts";
import type { FileEntry, FileService, FileStatus } from "../files.ts";

export function createFileService(peer: ChannelPeer): FileService {
  const call = (method: string, args: unknown) => peer.call(channelNames.files, method, args);
  const change = async (method: string, args: unknown): Promise<void> => {
    await call(method, args);
  };
  const read: FileService["read"] = async (path, { start, end = Number.MAX_SAFE_INTEGER } = { start: 0 }) => {
    const parts: Uint8Array[] = [];
    for (let at = start; ; at += largestFilePart) {
      const asked = Math.min(end, at + largestFilePart);
      const part = (await call("read", { path, start: at, end: asked })) as Uint8Array;
      if (parts.length === 0 && part.length < largestFilePart) return part;
      parts.push(part);
      if (part.length < largestFilePart) return new Uint8Array(await new Blob(parts as BlobPart[]).arrayBuffer());
    }
  };
  const append: FileService["append"] = async (path, content, { flush = false } = {}) => {
    const bytes = bytesOf(content);
    for (let at = 0; at === 0 || at < bytes.length; at += largestFilePart) {
      await change("append", { path, content: bytes.subarray(at, at + largestFilePart), flush });
    }
  };
  return {
    status: async (path) => (await call("status", { path })) as FileStatus | null,
    list: async (path) => (await call("list", { path })) as FileEntry[],
    read,
    readText: async (path) => new TextDecoder().decode(await read(path)),
    async write(path, content, { flush = false } = {}) {
      const bytes = bytesOf(content);
      if (bytes.length <= largestFilePart) return change("write", { path, content: bytes, flush });
      const unfinished = `${path}.${Date.now()}-${++unfinishedFiles}.new`;
      try {
        await append(unfinished, bytes, { flush });
        await change("rename", { from: unfinished, to: path });
      } catch (error) {
        await change("remove", { path: unfinished }).catch(() => {});
        throw error;
      }
    },
    append,
    createFolder: (path) => change("createFolder", { path }),
    rename: (from, to) => change("rename", { from, to }),
    copy: (from, to) => change("copy", { from, to }),
    remove: (path) => change("remove", { path }),
    setModified: (path, timeMs) => change("setModified", { path, timeMs }),
  };
}

let unfinishedFiles = 0;

function bytesOf(content: Uint8Array | string): Uint8Array {
  return typeof content === "string" ? new TextEncoder().encode(content) : content;
}
