/** Does something after a while, unless the signal comes first. The answered function takes it back. */
export function later(waitMs: number, signal: AbortSignal, action: () => void): () => void {
  if (signal.aborted) return () => {};
  const stop = () => {
    clearTimeout(timer);
    signal.removeEventListener("abort", stop);
  };
  const timer = setTimeout(() => {
    stop();
    action();
  }, waitMs);
  signal.addEventListener("abort", stop);
  return stop;
}
