/*
 * Checks what readXml makes of sound and damaged text by comparing the root, its children cut down
 * to their names, and then which texts it refuses with a SyntaxError.
 */
import { expect, test } from "vitest";
import { readXml } from "./read_xml.ts";

test.each([
  [
    `<?xml version="1.0"?><!-- <b> --><a:b c = 'd > "e"' f="&lt;&#225;&#x41;&x;"/>`,
    "a:b",
    { c: 'd > "e"', f: "<áA&x;" },
  ],
  ["<a>b &amp; <c>d</c><![CDATA[<e>&amp;]]></a>", "a", {}, "b & <e>&amp;", ["c"]],
  ["<a><b><c></b><d/></e></a><f/>", "a", {}, "", ["b", "d"]],
  ['<a><b c="d', "a", {}, "", ["b"]],
  ["<a b c=d e=\"f\"'/>'/>", "a", { e: "f" }],
])("%s is read", (text, name, attributes, letters = "", children: string[] = []) => {
  const root = readXml(text);
  expect({ ...root, children: root.children.map((child) => child.name) }).toEqual({
    name,
    attributes,
    text: letters,
    children,
  });
});

// The last text is refused at its 101st open element, long before its end.
test.each(["", "a", "<!DOCTYPE a><a/>", "< a/>", "<a>".repeat(1_000_000)])("%.20s is refused", (text) => {
  expect(() => readXml(text)).toThrow(SyntaxError);
});
