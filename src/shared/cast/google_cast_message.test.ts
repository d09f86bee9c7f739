/*
 * Pins the encoder to exact bytes and feeds the reader both well-formed messages in tiny cuts and
 * malformed input that it must refuse. Reader and encoder are also held to each other, since what
 * one writes the other must give back unchanged.
 */
import { expect, test } from "vitest";
import { encodeGoogleCastMessage, GoogleCastMessageReader } from "./google_cast_message.ts";

/**
 * Each "ñ" takes two bytes in UTF-8, so the text's length of 200 needs a number of two bytes.
 */
const ping = { source: "s", destination: "r", namespace: "n", text: "ñ".repeat(100) };

test("a message has the bytes of the protocol", () => {
  const bytes = encodeGoogleCastMessage({ ...ping, text: "{}" });
  expect(Buffer.from(bytes).toString("hex")).toBe(
    "00000011" + "0800" + "120173" + "1a0172" + "22016e" + "2800" + "32027b7d",
  );
});

test("messages are found however they are cut", () => {
  const reader = new GoogleCastMessageReader();
  const all = Buffer.concat([encodeGoogleCastMessage(ping), encodeGoogleCastMessage(ping)]);
  const found = [...all].flatMap((byte) => reader.read(Uint8Array.of(byte)));
  expect(found).toEqual([ping, ping]);
});

test.each([
  ["a huge length", "7fffffff"],
  ["a field that is longer than the message", "0000000312ff01"],
  ["a number without end", "00000003ffffff"],
])("nonsense is refused: %s", (_, hex) => {
  expect(() => new GoogleCastMessageReader().read(Buffer.from(hex, "hex"))).toThrow();
});
