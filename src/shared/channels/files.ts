/** The most that one call carries of a file, in bytes; longer files travel in several. */
export const largestFilePart = 8 * 1024 * 1024;

export interface FileStatus {
  readonly kind: "file" | "folder" | "link" | "other";
  readonly size: number;
  readonly modifiedMs: number;
}

export interface FileEntry extends FileStatus {
  readonly name: string;
}

export type FileChange = {
  path: string;
  content: Uint8Array /** Answer only when it is on the disk. */;
  flush: boolean;
};

export type FileCalls = {
  /** Null when there is nothing. */
  status: { args: { path: string }; result: FileStatus | null };
  list: { args: { path: string }; result: readonly FileEntry[] };
  /** At most `largestFilePart` bytes. */
  read: { args: { path: string; start: number; end: number }; result: Uint8Array };
  write: { args: FileChange; result: null };
  append: { args: FileChange; result: null };
  createFolder: { args: { path: string }; result: null };
  rename: { args: { from: string; to: string }; result: null };
  copy: { args: { from: string; to: string }; result: null };
  remove: { args: { path: string }; result: null };
  setModified: { args: { path: string; timeMs: number }; result: null };
};
