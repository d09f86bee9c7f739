/*
 * Checks that key order survives reading and writing JSON text.
 */
import { expect, test } from "vitest";
import { entriesOf, type JsonObject, jsonText, parseJson } from "./ordered_json.ts";

test("keys keep the order of the text, integer-like ones too, at every depth", () => {
  const text = '{"b":1,"10":{"z":[{"2":"a\\"}","1":null}],"3":-1.5e3},"2":[],"a":true}';
  const value = parseJson(text) as JsonObject;
  expect(entriesOf(value).map(([key]) => key)).toEqual(["b", "10", "2", "a"]);
  expect(jsonText(value)).toBe(text.replace("-1.5e3", "-1500"));
  expect(() => parseJson('{"1":}')).toThrow();
});

test("of a repeated key the last value counts", () => {
  // "1" keeps its first place, before "0", but takes the last value, whose own order, 9 before 8,
  // is noted.
  expect(jsonText(parseJson('{"1":{"5":1,"4":2},"0":7,"1":[{"9":1,"8":2}]}'))).toBe('{"1":[{"9":1,"8":2}],"0":7}');
});
