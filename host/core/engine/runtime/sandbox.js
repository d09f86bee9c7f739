/*
 * Runs inside the sandbox before the engine script and gives it its globals. `post(kind, id, first, second)` sends
 * something to the host, `compute(name, argumentsJson)` asks it for an answer at once. Both take texts and numbers.
 */
(post, compute, longestAddress) => {
  const { parse, stringify } = JSON;
  // biome-ignore lint/security/noGlobalEval: evaluating is what the sandbox is for; names declared in one call end with it
  const evaluateGlobally = globalThis.eval;

  const textOf = (value) => {
    try {
      return String(value) || "Error";
    } catch {
      return "Error";
    }
  };

  const define = (name, value) =>
    Object.defineProperty(globalThis, name, { value, writable: true, configurable: true, enumerable: false });

  // Console

  const isOfScript = (line) => !line.includes("(sandbox.js:");
  const shown = (value) => {
    if (value instanceof Error) {
      const lines = String(value.stack ?? "").split("\n");
      return [textOf(value), ...lines.filter(isOfScript)].join("\n").trimEnd();
    }
    if (typeof value !== "object" || value === null) return textOf(value);
    try {
      return stringify(value) ?? textOf(value);
    } catch {
      return textOf(value);
    }
  };
  const log = (values, isError) => post("log", isError ? 1 : 0, values.map(shown).join(" "), "");
  const say = (...values) => log(values, false);
  const complain = (...values) => log(values, true);
  define("console", { log: say, info: say, debug: say, warn: say, error: complain });

  // Calls that the host answers later

  const calls = new Map();
  let lastId = 0;
  const ask = (kind, first, second) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      // Made now, so that it knows the line that asks
      calls.set(id, { resolve, reject, fault: new Error("") });
      post(kind, id, first, second);
    });
  define("_native_fetch", async (url, options) => ask("fetch", String(url), stringify(options ?? null)));
  define("_native_bridge", async (text) => ask("bridge", String(text), ""));

  // Timers

  const timers = new Map();
  define("setTimeout", (run, delay, ...values) => {
    if (typeof run !== "function") throw new TypeError("setTimeout needs a function");
    const id = ++lastId;
    timers.set(id, () => run(...values));
    post("startTimer", id, String(Number(delay) || 0), "");
    return id;
  });
  define("clearTimeout", (id) => {
    if (timers.delete(id)) post("stopTimer", id, "", "");
  });

  // Addresses

  const computed = (name, ...values) => {
    const text = stringify(values);
    if (text.length > longestAddress) throw new RangeError("The address is too long");
    return parse(compute(name, text));
  };

  class URLSearchParams {
    #pairs;
    #changed = () => {};

    constructor(init = "") {
      if (typeof init !== "object" || init === null) {
        this.#pairs = computed("pairsOf", String(init));
        return;
      }
      const entries = typeof init[Symbol.iterator] === "function" ? init : Object.entries(init);
      this.#pairs = Array.from(entries, (entry) => {
        const pair = Array.from(entry, String);
        if (pair.length !== 2) throw new TypeError("Each query pair must have a name and a value");
        return pair;
      });
    }

    /** Parameters that follow an address, and it them. */
    static bound(changed) {
      const params = new URLSearchParams();
      params.#changed = () => changed(params.toString());
      return { params, follow: (query) => (params.#pairs = computed("pairsOf", query)) };
    }

    get size() {
      return this.#pairs.length;
    }
    append(name, value) {
      this.#pairs.push([String(name), String(value)]);
      this.#changed();
    }
    delete(name, value) {
      this.#pairs = this.#pairs.filter((pair) => !matches(pair, name, value));
      this.#changed();
    }
    get(name) {
      return this.#pairs.find((pair) => matches(pair, name))?.[1] ?? null;
    }
    getAll(name) {
      return this.#pairs.filter((pair) => matches(pair, name)).map((pair) => pair[1]);
    }
    has(name, value) {
      return this.#pairs.some((pair) => matches(pair, name, value));
    }
    set(name, value) {
      const first = this.#pairs.find((pair) => matches(pair, name));
      if (first) first[1] = String(value);
      else this.#pairs.push([String(name), String(value)]);
      this.#pairs = this.#pairs.filter((pair) => pair === first || !first || !matches(pair, name));
      this.#changed();
    }
    sort() {
      this.#pairs.sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0));
      this.#changed();
    }
    forEach(visit, self) {
      for (const [name, value] of this) visit.call(self, value, name, this);
    }
    *entries() {
      for (const pair of this.#pairs) yield [...pair];
    }
    *keys() {
      for (const pair of this.#pairs) yield pair[0];
    }
    *values() {
      for (const pair of this.#pairs) yield pair[1];
    }
    [Symbol.iterator]() {
      return this.entries();
    }
    toString() {
      return computed("queryOf", this.#pairs);
    }
  }
  const matches = (pair, name, value) => pair[0] === String(name) && (value === undefined || pair[1] === String(value));
  const boundParams = URLSearchParams.bound;
  delete URLSearchParams.bound;

  const partsOf = (url, base) => computed("parse", String(url), base === undefined ? null : String(base));

  class URL {
    #parts;
    #query;

    constructor(url, base) {
      this.#parts = partsOf(url, base);
      if (!this.#parts) throw new TypeError(`Invalid URL: ${url}`);
    }
    static canParse(url, base) {
      return partsOf(url, base) !== null;
    }
    static parse(url, base) {
      return URL.canParse(url, base) ? new URL(url, base) : null;
    }
    get searchParams() {
      if (!this.#query) {
        this.#query = boundParams((query) => (this.#parts = computed("change", this.#parts.href, "search", query)));
        this.#query.follow(this.#parts.search);
      }
      return this.#query.params;
    }
    toString() {
      return this.#parts.href;
    }
    toJSON() {
      return this.#parts.href;
    }
    static {
      for (const part of Object.keys(partsOf("http://a"))) {
        Object.defineProperty(URL.prototype, part, {
          get() {
            return this.#parts[part];
          },
          set:
            part === "origin"
              ? undefined
              : function (value) {
                  if (part === "href" && !URL.canParse(value)) throw new TypeError(`Invalid URL: ${value}`);
                  this.#parts = computed("change", this.#parts.href, part, String(value));
                  this.#query?.follow(this.#parts.search);
                },
          enumerable: true,
          configurable: true,
        });
      }
    }
  }
  define("URLSearchParams", URLSearchParams);
  define("URL", URL);

  // What the host calls

  return {
    async evaluate(id, code) {
      let result = "";
      let error = "";
      try {
        result = stringify(await evaluateGlobally(code)) ?? "null";
      } catch (fault) {
        error = textOf(fault);
        complain(fault);
      }
      post("evaluated", id, result, error);
    },
    settle(id, result, error) {
      const call = calls.get(id);
      calls.delete(id);
      if (!error) call?.resolve(result);
      else if (call) call.reject(Object.assign(call.fault, { message: error }));
    },
    elapse(id) {
      const run = timers.get(id);
      timers.delete(id);
      run?.();
    },
  };
};
