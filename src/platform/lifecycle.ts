export type LifecycleState = "resumed" | "paused" | "detached";

export interface Lifecycle {
  readonly state: LifecycleState;
  /** Hears every change until the answered function is called. */
  onChange(listener: (state: LifecycleState) => void): () => void;
  /** Asked before the application ends by its own means. "cancel" keeps it running. */
  onExitRequest(handler: () => Promise<"exit" | "cancel">): () => void;
  /** Asks the handler, then ends the application. Answers false when it stays. */
  requestExit(): Promise<boolean>;
  /** Ends at once, without asking. */
  exit(status: number): void;
}
