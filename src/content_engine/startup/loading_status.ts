import { type ReadonlySignal, signal } from "@preact/signals";

export interface LoadingStatus {
  /** 0 to 100. */
  readonly progress: number;
  /** Empty unless the engine says something. */
  readonly text: string;
  /** The start waits for a retry. */
  readonly retry: boolean;
}

const status = signal<LoadingStatus>({ progress: 0, text: "", retry: false });

export const loadingStatus: ReadonlySignal<LoadingStatus> = status;

export function updateLoadingStatus(change: Partial<LoadingStatus>): void {
  status.value = { ...status.value, ...change };
}
