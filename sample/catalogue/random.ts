/**
 * Turns a seed string into a generator of repeatable numbers. All methods of one generator advance
 * the same 32-bit state, so the order of calls shapes the results as much as the seed does. Each
 * randomFrom call has its own state.
 */
export type Random = {
  /** 0 up to, but not including, 1. */
  next(): number;
  between(low: number, high: number): number;
  integer(low: number, high: number): number;
  pick<T>(list: readonly T[]): T;
  shuffled<T>(list: readonly T[]): T[];
};

/** The same seed gives the same numbers on every machine. */
export function randomFrom(seed: string): Random {
  let state = 2166136261;
  for (let i = 0; i < seed.length; i++) state = Math.imul(state ^ seed.charCodeAt(i), 16777619);
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
  // Both ends are included: integer(1, 12) with a draw of 0.5 gives 1 + floor(6) = 7.
  const integer = (low: number, high: number) => low + Math.floor(next() * (high - low + 1));
  return {
    next,
    between: (low, high) => low + next() * (high - low),
    integer,
    // An empty list gives undefined, yet still uses up a draw.
    pick: (list) => list[Math.floor(next() * list.length)]!,
    shuffled: (list) => {
      // Works on a copy, so shared lists such as middles keep their order.
      const copy = [...list];
      for (let i = copy.length - 1; i > 0; i--) {
        const j = integer(0, i);
        [copy[i], copy[j]] = [copy[j]!, copy[i]!];
      }
      return copy;
    },
  };
}
