const selectKeys = ["Enter", "Select", " "];

/** Whether the key chooses the focused control; Shift with Tab still goes back. */
export function isSelectKey(event: KeyboardEvent, further: readonly string[] = []): boolean {
  if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) return false;
  return selectKeys.includes(event.key) || further.includes(event.key);
}
