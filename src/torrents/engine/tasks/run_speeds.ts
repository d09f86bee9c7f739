interface Sample {
  readonly bytes: number;
  readonly timeMs: number;
  /** Bytes a second. */
  readonly speed: number;
}

/** How fast the files of one run arrive, from what is reported of each. */
export class RunSpeeds {
  readonly #startedMs = Date.now();
  readonly #bytesBefore: ReadonlyMap<number, number>;
  readonly #samples = new Map<number, Sample>();

  constructor(bytesBefore: ReadonlyMap<number, number>) {
    this.#bytesBefore = bytesBefore;
  }

  /** Answers the speed of all files together, in bytes a second. One that is complete adds nothing to it. */
  note(fileIndex: number, bytes: number, isComplete: boolean): number {
    const before = this.#samples.get(fileIndex);
    const timeMs = Date.now();
    const seconds = (timeMs - (before?.timeMs ?? this.#startedMs)) / 1000;
    const arrived = bytes - (before?.bytes ?? this.#bytesBefore.get(fileIndex) ?? 0);
    const speed = seconds > 0 && !isComplete ? Math.max(0, Math.round(arrived / seconds)) : 0;
    this.#samples.set(fileIndex, { bytes, timeMs, speed });
    return [...this.#samples.values()].reduce((sum, sample) => sum + sample.speed, 0);
  }
}
