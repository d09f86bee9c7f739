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
