/** What the user sees while choosing a folder or a file of the host. */
export interface FolderView {
  /** Null where one begins. */
  readonly path: string | null;
  /** Null when the way up leads to the beginning. */
  readonly parent: string | null;
  /** Whether this very folder may be chosen. */
  readonly canChoose: boolean;
  readonly entries: readonly { readonly path: string; readonly name: string; readonly isFolder: boolean }[];
}

/** Files beside the folders: none, media with torrents, or torrents alone. */
export type ShownFiles = "folders" | "media" | "torrents";

/** "downloads" and "media" are folders; "file" is one file that the user opened. */
export type GrantUse = "downloads" | "media" | "file";

/** `isOwn`: it belongs to the video that it came with, as far as that can be told. */
export type SubtitleFile = { name: string; bytes: Uint8Array; uri: string | null; isOwn: boolean };

/** A torrent comes with its bytes, any other medium with the subtitles beside it. */
export type OpenedFile = { uri: string; name: string; bytes?: Uint8Array; subtitles?: readonly SubtitleFile[] };

export type FolderCalls = {
  /**
   * Without a path: where one can begin. `orAbove`: in place of a folder that can't be opened the nearest one above it
   * that can, else where one can begin.
   */
  browse: { args: { path: string | null; show: ShownFiles; orAbove: boolean }; result: FolderView };
  /** Answers the "content://" name of what was granted. */
  grant: { args: { path: string; use: GrantUse }; result: string };
  /** Paths, the one that was chosen last at the end. */
  granted: { args: { use: GrantUse }; result: readonly string[] };
  /** Where a "content://" name leads, to be shown to the user. */
  locate: { args: { uri: string }; result: string };
  revoke: { args: { path: string; use: GrantUse }; result: null };
  open: { args: { path: string }; result: OpenedFile };
  /** Answers the path of the new file. */
  save: { args: { folder: string; name: string; bytes: Uint8Array }; result: string };
};
