/*
 * Pins the wire format from both sides: exact bytes for some messages, a round trip of a rich
 * record, and the error for each kind of malformed input. The last tests drive the writer and
 * reader directly, for cases such as growth of the buffer or a repeated key.
 */
import { expect, test } from "vitest";
import { fromCore, ItemBox, toCore } from "../messages/index.ts";
import { BincodeDeserializer, uint64ToSigned } from "./deserializer.ts";
import { map, string } from "./kinds.ts";
import { BincodeSerializer } from "./serializer.ts";

const hex = (bytes: Uint8Array) => [...bytes].map((byte) => byte.toString(16).padStart(2, "0")).join(" ");
/**
 * Dropping empty pieces allows a trailing space, which the repeated patterns below leave.
 */
const ofHex = (text: string) => Uint8Array.from(text.split(" ").filter(Boolean), (byte) => Number.parseInt(byte, 16));

// Numbers stand lowest byte first, and a text's length counts bytes: "é" has length 2.
test.each([
  [
    toCore.SetDynamicRequest.toBytes({ requestId: 1, key: "a", value: { kind: "Bool", value: true } }),
    "01 00 00 00 01 00 00 00 00 00 00 00 61 03 00 00 00 01",
  ],
  [toCore.GetFavRequest.toBytes({ id: "é", requestId: 2 }), "02 00 00 00 00 00 00 00 c3 a9 02 00 00 00"],
  [toCore.GetFavsReq.toBytes({ selector: null }), "00"],
  [toCore.GetHistsReq.toBytes({}), ""],
  [
    fromCore.GetDynamicResponse.toBytes({ requestId: 0, value: { kind: "Null" }, info: "", error: "" }),
    `00 00 00 00 01 04 00 00 00${" 00".repeat(16)}`,
  ],
  [fromCore.TorrentErrorSignal.toBytes({ id: -1, message: "" }), `${"ff ".repeat(8)}${"00 ".repeat(8)}`.trim()],
])("the bytes of a message (%#)", (bytes, expected) => {
  expect(hex(bytes)).toBe(expected);
});

// The title is long enough to skip the loop for short texts and to outgrow the first buffer; the
// negative time needs more than 32 bits.
test("an entry with every kind of field comes back equal", () => {
  const item = ItemBox.make({
    id: "film-1",
    title: "Ñandú 🎬 ".repeat(40),
    type: "episode",
    updatedAt: -1704164645001,
    idProvPairsSlug: "{}",
    voteAverage: 7.25,
    season: -3,
    dataExtra: new Map([
      ["b", "1"],
      ["a", ""],
    ]),
    dataIntExtra: new Map([["n", Number.MAX_SAFE_INTEGER]]),
  });
  const read = ItemBox.fromBytes(ItemBox.toBytes(item));
  expect(read).toEqual(item);
  expect(ItemBox.equals(read, item)).toBe(true);
  // The order of the entries differs too, but only the changed value of "b" makes these unequal.
  expect(
    ItemBox.equals(read, {
      ...item,
      dataExtra: new Map([
        ["a", ""],
        ["b", "2"],
      ]),
    }),
  ).toBe(false);
});

// The text lengths are chosen to reach one check each: 01 00 00 00 01 00 00 00 is 4294967297, one
// above the largest byte count, so it fails there before the missing bytes are noticed.
test.each([
  ["Some input bytes were not read", () => fromCore.GetFavLengthResp.fromBytes(ofHex("01 00 00 00 00"))],
  ["ends too early", () => fromCore.GetFavLengthResp.fromBytes(ofHex("01 00 00"))],
  ["Invalid boolean: expected 0 or 1, but got 2", () => fromCore.GetResourcesResp.fromBytes(ofHex("02"))],
  [
    "Unknown variant index for DynamicSimple: 9",
    () => fromCore.GetDynamicResponse.fromBytes(ofHex(`00 00 00 00 01 09 00 00 00 ${"00 ".repeat(16)}`)),
  ],
  ["The length of an array cannot exceed MAXINT", () => fromCore.JsLogRes.fromBytes(ofHex("01 00 00 00 01 00 00 00"))],
  ["ends too early", () => fromCore.GetFavsRes.fromBytes(ofHex("ff ff ff ff ff 00 00 00"))],
  ["not valid", () => fromCore.JsLogRes.fromBytes(ofHex("01 00 00 00 00 00 00 00 ff"))],
  [
    "The integer literal 4294967296 can't be represented in 32 bits.",
    () => toCore.FlushGlobalBoxRequest.toBytes({ requestId: 4294967296 }),
  ],
  ["can't be represented", () => toCore.SetProgReq.toBytes({ requestId: 1, id: "a", seconds: 2 ** 60, ratio: 1 })],
  ["outside the exact range", () => fromCore.TorrentErrorSignal.fromBytes(ofHex("00 00 00 00 00 00 00 70"))],
])("a bad message fails with '%s'", (text, read) => {
  expect(read).toThrow(text);
});

test("nothing is lost where the buffer grows", () => {
  // The 8 bytes of the length and the zeros fill exactly `filled` bytes. From 240, the 17th
  // boolean makes the array grow; from 256, the first does.
  for (let filled = 240; filled <= 256; filled++) {
    const writer = new BincodeSerializer();
    writer.writeBytes(new Uint8Array(filled - 8));
    for (let count = 0; count < 20; count++) writer.writeBool(true);
    expect(writer.takeBytes().subarray(filled)).toEqual(new Uint8Array(20).fill(1));
  }
});

test("of a repeated key the first value stays", () => {
  // Written by hand, because a `Map` can't hold the same key twice.
  const writer = new BincodeSerializer();
  writer.writeLength(2);
  for (const text of ["a", "x", "a", "y"]) writer.writeString(text);
  expect(map(string).read(new BincodeDeserializer(writer.takeBytes()))).toEqual(new Map([["a", "x"]]));
});

test("the largest unsigned value saturates as a signed one", () => {
  expect(uint64ToSigned(new BincodeDeserializer(ofHex("ff ".repeat(8))).readU64())).toBe(9223372036854775807n);
});
