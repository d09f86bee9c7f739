/**
 * A receiver that is reached again by itself within this time has to show the same key, or it gets nothing. Later it may
 * have taken a new one, as some do every day; one that the viewer chooses may do so at any time.
 */
const holdsMs = 10 * 60_000;

/** The keys by which receivers are known again, by their ids. */
export class RememberedKeys {
  readonly #keys = new Map<string, { readonly key: string; readonly metAt: number }>();

  /** Null: any will do. */
  expected(id: string): string | null {
    const known = this.#keys.get(id);
    return known && Date.now() - known.metAt < holdsMs ? known.key : null;
  }

  met(id: string, key: string): void {
    this.#keys.set(id, { key, metAt: Date.now() });
  }
}
