/** One measurement against a yardstick of the same run. */
export interface Measurement {
  readonly name: string;
  readonly ratio: number;
  /** The largest ratio that is good enough. */
  readonly limit: number;
  readonly detail: string;
}

/** A time against the longest that is good enough. */
export function againstAllowedTime(name: string, ms: number, allowedMs: number): Measurement {
  return {
    name: `${name} against the allowed time`,
    ratio: ms / allowedMs,
    limit: 1,
    detail: `${ms.toFixed(0)} ms of ${allowedMs} ms`,
  };
}
