/** Shows nothing; the main layout keeps a place for it. */
export function DeferredHost() {
  return null;
}
