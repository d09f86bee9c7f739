import { BincodeDeserializer } from "./deserializer.ts";
import type { Kind, ValueOf } from "./kinds.ts";
import { BincodeSerializer } from "./serializer.ts";

type Fields = Readonly<Record<string, Kind<unknown>>>;
type Values<F extends Fields> = { readonly [K in keyof F]: ValueOf<F[K]> };
type OptionalKeys<F extends Fields> = { [K in keyof F]: null extends ValueOf<F[K]> ? K : never }[keyof F];
type Given<F extends Fields> = Omit<Values<F>, OptionalKeys<F>> & Partial<Pick<Values<F>, OptionalKeys<F>>>;

/** A record type: its fields stand on the wire in the order of their declaration, with nothing between them. */
export interface RecordType<T, G = T> extends Kind<T> {
  /** Also the text form of every record of the type. */
  readonly name: string;
  /** Builds a record; an optional field that is left out is null. */
  make(given: G): T;
  toBytes(value: T): Uint8Array<ArrayBuffer>;
  /** Refuses a payload that is longer than the record. */
  fromBytes(payload: Uint8Array): T;
}

export type RecordOf<R> = R extends RecordType<infer T, infer _> ? T : never;

export function record<const F extends Fields>(name: string, fields: F): RecordType<Values<F>, Given<F>> {
  const keys = Object.keys(fields);
  const kinds = keys.map((key) => fields[key] as Kind<unknown>);
  type Loose = Record<string, unknown>;
  // Copying an object that has all the fields is faster than adding them one by one.
  const empty: Loose = Object.fromEntries(keys.map((key) => [key, null]));

  const type: RecordType<Loose, Loose> = {
    name,
    smallest: kinds.reduce((sum, kind) => sum + kind.smallest, 0),
    make(given) {
      const value = { ...empty };
      for (const key of keys) value[key] = given[key] ?? null;
      return value;
    },
    write(writer, value) {
      writer.enterContainer();
      for (let index = 0; index < keys.length; index++) kinds[index]!.write(writer, value[keys[index]!]);
      writer.leaveContainer();
    },
    read(reader) {
      reader.enterContainer();
      const value = { ...empty };
      for (let index = 0; index < keys.length; index++) value[keys[index]!] = kinds[index]!.read(reader);
      reader.leaveContainer();
      return value;
    },
    equals: (a, b) => a === b || keys.every((key, index) => kinds[index]!.equals(a[key], b[key])),
    toBytes(value) {
      const writer = new BincodeSerializer();
      type.write(writer, value);
      return writer.takeBytes();
    },
    fromBytes(payload) {
      const reader = new BincodeDeserializer(payload);
      const value = type.read(reader);
      if (reader.remaining > 0) throw new Error("Some input bytes were not read");
      return value;
    },
  };
  return type as unknown as RecordType<Values<F>, Given<F>>;
}
