/**
 * JSON whose objects remember the order of their keys in the text. Script objects put integer-like keys first,
 * which would shuffle catalogue sites and provider pairs.
 */
const textOrder = new WeakMap<object, ReadonlySet<string>>();
const integerLikeKey = /"\d+"\s*:/;

export type JsonObject = { [key: string]: unknown };

export function parseJson(text: string): unknown {
  const value = JSON.parse(text);
  if (integerLikeKey.test(text)) new OrderReader(text).note(value);
  return value;
}

/** The value, or null when the text is no JSON. */
export function parseJsonOrNull(text: string): unknown {
  try {
    return parseJson(text);
  } catch {
    return null;
  }
}

/** The value, or the text itself when it is no JSON. */
export function parseJsonOrText(text: string): unknown {
  try {
    return parseJson(text);
  } catch {
    return text;
  }
}

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The entries in the order of the text that the object came from. */
export function entriesOf(object: JsonObject): [key: string, value: unknown][] {
  const order = textOrder.get(object);
  if (!order) return Object.entries(object);
  const known = [...order].filter((key) => Object.hasOwn(object, key));
  const added = Object.keys(object).filter((key) => !order.has(key));
  return [...known, ...added].map((key) => [key, object[key]]);
}

export function objectFromEntries(entries: Iterable<readonly [string, unknown]>): JsonObject {
  const list = [...entries];
  const object = Object.fromEntries(list);
  textOrder.set(object, new Set(list.map(([key]) => key)));
  return object;
}

/** Compact JSON text that keeps the order of the keys. Values that JSON doesn't know are written as null. */
export function jsonText(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(jsonText).join(",")}]`;
  if (value instanceof Map) return jsonText(objectFromEntries(value));
  if (isJsonObject(value) && !("toJSON" in value)) {
    const fields = entriesOf(value).filter(([, item]) => item !== undefined);
    return `{${fields.map(([key, item]) => `${JSON.stringify(key)}:${jsonText(item)}`).join(",")}}`;
  }
  return JSON.stringify(value) ?? "null";
}

/** Walks a text known to be valid JSON beside its parsed value and notes the order of each object's keys. */
class OrderReader {
  readonly #text: string;
  #at = 0;

  constructor(text: string) {
    this.#text = text;
  }

  note(value: unknown): void {
    this.#skipSpace();
    const first = this.#text[this.#at];
    if (first === "{") this.#object(value as JsonObject);
    else if (first === "[") this.#array(value as unknown[]);
    else if (first === '"') this.#string();
    else this.#skipTo(/[,\]}\s]|$/g);
  }

  #object(object: JsonObject | undefined): void {
    const keys = new Set<string>();
    this.#at++;
    while (this.#next() !== "}") {
      const key = JSON.parse(this.#string()) as string;
      keys.add(key);
      this.#next();
      // Of a repeated key the last value counts; an earlier one may be of another shape.
      this.note(isJsonObject(object) ? object[key] : undefined);
    }
    this.#at++;
    if (isJsonObject(object)) textOrder.set(object, keys);
  }

  #array(array: unknown[] | undefined): void {
    this.#at++;
    for (let index = 0; this.#next() !== "]"; index++) this.note(Array.isArray(array) ? array[index] : undefined);
    this.#at++;
  }

  /** Passes over white space, commas and colons. */
  #next(): string | undefined {
    this.#skipTo(/[^\s,:]/g);
    return this.#text[this.#at];
  }

  #skipSpace(): void {
    this.#skipTo(/\S/g);
  }

  #string(): string {
    const start = this.#at++;
    while (this.#text[this.#at] !== '"') this.#at += this.#text[this.#at] === "\\" ? 2 : 1;
    return this.#text.slice(start, ++this.#at);
  }

  #skipTo(pattern: RegExp): void {
    pattern.lastIndex = this.#at;
    this.#at = pattern.exec(this.#text)?.index ?? this.#text.length;
  }
}
