/** The browser's list of visited places, as far as it belongs to the application. */
export interface PageHistory {
  /** What was kept with the place that is shown now; survives a reload. */
  readonly state: unknown;
  /** Path with query. */
  readonly path: string;
  push(state: unknown, path: string): void;
  replace(state: unknown, path: string): void;
  /** Answered by `onTraverse`, later. */
  go(steps: number): void;
  /** The user or `go` moved to another place; hears what was kept with it. */
  onTraverse(listener: (state: unknown) => void): () => void;
  /** Calls back once, in the user's first tap or key press from now on. */
  onInteraction(listener: () => void): () => void;
}
