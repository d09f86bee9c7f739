import type { FileEntry, FileStatus } from "../shared/channels/files.ts";

export type { Directories } from "../shared/channels/application.ts";
export type { FileEntry, FileStatus } from "../shared/channels/files.ts";

/**
 * Works in the application's folders, the public download folder and folders that the user granted. Every other path
 * is refused with the code "forbidden"; a missing one has the code "not_found".
 */
export interface FileService {
  /** Null when there is nothing. */
  status(path: string): Promise<FileStatus | null>;
  list(path: string): Promise<readonly FileEntry[]>;
  read(path: string, range?: { start: number; end?: number }): Promise<Uint8Array>;
  readText(path: string): Promise<string>;
  /** Replaces the file. `flush` ends only when the content is on the disk. */
  write(path: string, content: Uint8Array | string, options?: { flush?: boolean }): Promise<void>;
  append(path: string, content: Uint8Array | string, options?: { flush?: boolean }): Promise<void>;
  createFolder(path: string): Promise<void>;
  rename(from: string, to: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  /** Also a folder with all in it; nothing there is a success. */
  remove(path: string): Promise<void>;
  setModified(path: string, timeMs: number): Promise<void>;
}
