/** Which of several with the same name this one is; null for the first, which may be the only one. */
export function numberOfSameName(names: readonly string[], index: number): number | null {
  const before = names.slice(0, index).filter((name) => name === names[index]).length;
  return before > 0 ? before + 1 : null;
}
