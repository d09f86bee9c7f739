/*
 * Fills gaps in the browser's built-in objects as a side effect of being imported. Each group of
 * functions goes through one helper that leaves alone what the browser has, and the popovers and
 * rectangles follow with checks of their own.
 */
import { enlargeRectangles } from "./enlarged_rectangles.ts";
import { addPopovers } from "./popovers.ts";

// Functions that the application uses and the browsers of many televisions lack. Imported before everything else.

/** Adds those that are missing. */
function complete(target: object, functions: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(functions)) {
    // `in` also sees inherited members. The new property isn't enumerable, so a `for...in` over an
    // array doesn't come across the added methods.
    if (!(name in target)) Object.defineProperty(target, name, { value, configurable: true, writable: true });
  }
}

complete(Promise, {
  withResolvers<T>() {
    let resolve!: PromiseWithResolvers<T>["resolve"];
    let reject!: PromiseWithResolvers<T>["reject"];
    // The executor runs inside the constructor, so both functions are set before they are
    // returned.
    const promise = new Promise<T>((...outcomes) => {
      [resolve, reject] = outcomes;
    });
    return { promise, resolve, reject };
  },
});

complete(URL, {
  parse(address: string | URL, base?: string | URL) {
    try {
      return new URL(address, base);
    } catch {
      return null;
    }
  },
  canParse(address: string | URL, base?: string | URL) {
    return URL.parse(address, base) !== null;
  },
});

complete(AbortSignal, {
  any(signals: Iterable<AbortSignal>) {
    const first = new AbortController();
    for (const signal of signals) {
      // The first signal to abort gives its reason, and `first.signal` then takes the listeners
      // off the others. If one has aborted already, listeners for later signals aren't even added.
      if (signal.aborted) first.abort(signal.reason);
      else signal.addEventListener("abort", () => first.abort(signal.reason), { once: true, signal: first.signal });
    }
    return first.signal;
  },
});

complete(Map, {
  groupBy<K, T>(items: Iterable<T>, keyOf: (item: T, index: number) => K) {
    const groups = new Map<K, T[]>();
    let index = 0;
    for (const item of items) {
      const key = keyOf(item, index++);
      const group = groups.get(key);
      if (group) group.push(item);
      else groups.set(key, [item]);
    }
    return groups;
  },
});

complete(Array.prototype, {
  toSorted<T>(this: readonly T[], compare?: (a: T, b: T) => number) {
    return [...this].sort(compare);
  },
  toReversed<T>(this: readonly T[]) {
    return [...this].reverse();
  },
  toSpliced<T>(this: readonly T[], ...change: [start: number, deleted: number, ...added: T[]]) {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with<T>(this: readonly T[], index: number, item: T) {
    const copy = [...this];
    // A negative index counts from the end: with three items, -1 becomes 2.
    copy[index < 0 ? index + copy.length : index] = item;
    return copy;
  },
});

if (!("popover" in HTMLElement.prototype)) addPopovers();
enlargeRectangles(globalThis);
