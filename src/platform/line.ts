import type { ReadonlySignal } from "@preact/signals";
import type { LineWatch } from "../shared/line_watch.ts";

export interface Line extends LineWatch {
  /** Something on this page waits for the line to come back. */
  readonly isAwaited: ReadonlySignal<boolean>;
}
