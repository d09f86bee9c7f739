/*
 * Describes values on the wire as kinds that can be nested: plain ones pair a writer method with
 * its reader method, while others, such as `list` or `variants`, are built from the kinds they
 * hold. The bytes carry no type information, so `read` has to take exactly what `write` put there,
 * in the same order. A kind keeps no state of a message; the position and the nesting depth belong
 * to the writer or reader passed through the calls.
 */
import type { BincodeDeserializer } from "./deserializer.ts";
import type { BincodeSerializer } from "./serializer.ts";

/** How one kind of value is written, read and compared. `smallest` is the fewest bytes that a value takes. */
export interface Kind<T> {
  /**
   * Lists and maps multiply this by a count read from the payload to refuse impossible counts, so
   * a figure that is too high would reject valid messages.
   */
  readonly smallest: number;
  write(writer: BincodeSerializer, value: T): void;
  read(reader: BincodeDeserializer): T;
  equals(a: T, b: T): boolean;
}

export type ValueOf<K> = K extends Kind<infer T> ? T : never;

function plain<T>(
  smallest: number,
  write: (writer: BincodeSerializer, value: T) => void,
  read: (reader: BincodeDeserializer) => T,
): Kind<T> {
  // With `Object.is`, NaN equals itself, so a record holding it still equals its copy, but 0 and
  // -0 differ.
  return { smallest, write, read, equals: Object.is };
}

export const bool = plain<boolean>(
  1,
  (w, v) => w.writeBool(v),
  (r) => r.readBool(),
);
export const uint8 = plain<number>(
  1,
  (w, v) => w.writeU8(v),
  (r) => r.readU8(),
);
export const int32 = plain<number>(
  4,
  (w, v) => w.writeI32(v),
  (r) => r.readI32(),
);
export const uint32 = plain<number>(
  4,
  (w, v) => w.writeU32(v),
  (r) => r.readU32(),
);
export const int64 = plain<number>(
  8,
  (w, v) => w.writeI64(v),
  (r) => r.readI64(),
);
export const uint64 = plain<bigint>(
  8,
  (w, v) => w.writeU64(v),
  (r) => r.readU64(),
);
export const float64 = plain<number>(
  8,
  (w, v) => w.writeF64(v),
  (r) => r.readF64(),
);
/**
 * An empty text still takes the 8 bytes of its length.
 */
export const string = plain<string>(
  8,
  (w, v) => w.writeString(v),
  (r) => r.readString(),
);

/** A list of uint8, held as one byte array. */
export const bytes: Kind<Uint8Array> = {
  smallest: 8,
  write: (w, v) => w.writeBytes(v),
  read: (r) => r.readBytes(),
  equals: (a, b) => a.length === b.length && a.every((byte, index) => byte === b[index]),
};

/** An absent value is null. */
export function optional<T>(inner: Kind<T>): Kind<T | null> {
  return {
    smallest: 1,
    write(w, v) {
      w.writeOptionTag(v !== null);
      if (v !== null) inner.write(w, v);
    },
    // The tag is one byte; after a 0 nothing follows, so null takes 1 byte whatever the inner
    // kind.
    read: (r) => (r.readOptionTag() ? inner.read(r) : null),
    equals: (a, b) => (a === null || b === null ? a === b : inner.equals(a, b)),
  };
}

export function list<T>(element: Kind<T>): Kind<readonly T[]> {
  return {
    smallest: 8,
    write(w, v) {
      w.writeLength(v.length);
      for (const item of v) element.write(w, item);
    },
    read(r) {
      // Checked before any element is read: 5 elements of at least 4 bytes need 20 remaining
      // bytes, or this throws.
      const count = r.readCount(element.smallest);
      const items: T[] = [];
      for (let index = 0; index < count; index++) items.push(element.read(r));
      return items;
    },
    equals: (a, b) => a.length === b.length && a.every((item, index) => element.equals(item, b[index] as T)),
  };
}

/** Keeps the order of its entries; of a key that comes twice the first value stays. */
export function map<V>(value: Kind<V>): Kind<ReadonlyMap<string, V>> {
  return {
    smallest: 8,
    write(w, v) {
      w.writeLength(v.size);
      for (const [key, item] of v) {
        w.writeString(key);
        value.write(w, item);
      }
    },
    read(r) {
      // The 8 is the length in front of each key, which even an empty key has.
      const count = r.readCount(8 + value.smallest);
      const entries = new Map<string, V>();
      for (let index = 0; index < count; index++) {
        const key = r.readString();
        // Read even when the key is a repeated one, since the reader must move past the value to
        // reach the next entry.
        const item = value.read(r);
        if (!entries.has(key)) entries.set(key, item);
      }
      return entries;
    },
    equals(a, b) {
      if (a.size !== b.size) return false;
      for (const [key, item] of a) {
        // Entries are looked up by key, so two maps with the same entries in another order are
        // equal.
        if (!b.has(key) || !value.equals(item, b.get(key) as V)) return false;
      }
      return true;
    },
  };
}

/** A choice of names without data; the place in the list is the number on the wire. */
export function enumeration<const M extends readonly string[]>(name: string, members: M): Kind<M[number]> {
  const indexes = new Map(members.map((member, index) => [member, index]));
  return {
    smallest: 4,
    write(w, v) {
      const index = indexes.get(v);
      if (index === undefined) throw new Error(`${name} has no member ${v}`);
      w.writeVariantIndex(index);
    },
    read(r) {
      const index = r.readVariantIndex();
      const member = members[index];
      if (member === undefined) throw new Error(`Unknown variant index for ${name}: ${index}`);
      return member;
    },
    equals: Object.is,
  };
}

/** A choice of variants, each null (without data) or holding one value under "value". */
type Variants = Readonly<Record<string, Kind<unknown> | null>>;
export type VariantValue<V extends Variants> = {
  [K in keyof V]: V[K] extends Kind<infer T> ? { readonly kind: K; readonly value: T } : { readonly kind: K };
}[keyof V];

export function variants<const V extends Variants>(name: string, choices: V): Kind<VariantValue<V>> {
  type Value = { kind: string; value?: unknown };
  // The order of declaration gives the numbers on the wire; a variant inserted before others
  // shifts theirs, and both sides must agree.
  const names = Object.keys(choices);
  const kind: Kind<Value> = {
    smallest: 4,
    write(w, v) {
      w.enterContainer();
      w.writeVariantIndex(names.indexOf(v.kind));
      choices[v.kind]?.write(w, v.value);
      w.leaveContainer();
    },
    read(r) {
      const index = r.readVariantIndex();
      const variant = names[index];
      if (variant === undefined) throw new Error(`Unknown variant index for ${name}: ${index}`);
      // Counts nesting only and takes no bytes; each entry is paired with a leave, which a failure
      // in between skips.
      r.enterContainer();
      const inner = choices[variant];
      const value = inner ? { kind: variant, value: inner.read(r) } : { kind: variant };
      r.leaveContainer();
      return value;
    },
    // A variant without data has no kind to compare with, so equal names are enough.
    equals: (a, b) => a.kind === b.kind && (choices[a.kind]?.equals(a.value as never, b.value) ?? true),
  };
  return kind as unknown as Kind<VariantValue<V>>;
}
