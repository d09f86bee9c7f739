/**
 * The middle ones of the times that `first` and `second` take, in milliseconds. They take turns, so that other load on
 * the machine falls on both.
 */
export async function compareTimes(
  runs: number,
  first: () => unknown,
  second: () => unknown,
): Promise<[first: number, second: number]> {
  const times: [number[], number[]] = [[], []];
  for (let run = -5; run < runs; run++) {
    for (const [index, work] of [first, second].entries()) {
      const start = performance.now();
      await work();
      if (run >= 0) times[index]!.push(performance.now() - start);
    }
  }
  return [median(times[0]), median(times[1])];
}

export function median(values: readonly number[]): number {
  return quantile(values, 0.5);
}

/** The value below which this share of them lies. */
export function quantile(values: readonly number[], share: number): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!;
}
