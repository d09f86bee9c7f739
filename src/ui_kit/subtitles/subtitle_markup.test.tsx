/*
 * Checks that oversized lines come out of the markup reader with bounded depth, and that ordinary
 * ones have their codes, entities and tags resolved.
 */
import type { VNode } from "preact";
import { expect, test } from "vitest";
import { subtitleMarkup } from "./subtitle_markup.tsx";

/** How many elements lie within each other. */
function depthOf(view: unknown): number {
  // An array adds no level; the 0 covers an empty one, where `Math.max` alone gives -Infinity.
  if (Array.isArray(view)) return Math.max(0, ...view.map(depthOf));
  const children = (view as VNode<{ children: unknown }> | null)?.props?.children;
  return children === undefined ? 0 : 1 + depthOf(children);
}

test("lines that are made to break the player are shown like others", () => {
  expect(depthOf(subtitleMarkup("a <i><b>b</b></i>"))).toBe(2);
  expect(depthOf(subtitleMarkup(`${"<b>".repeat(5000)}a`))).toBeLessThan(50);
  // Without a closing bracket this is no tag, so it must come back whole as one text.
  const endless = `<${"a".repeat(1_000_000)}`;
  expect(subtitleMarkup(endless)).toEqual([endless]);
});

test.each([
  ["{\\an8}Up <00:00:41.500>there", ["Up there"]],
  ["&lt;i&gt; isn&#39;t a tag&lrm; &eacute; AT&T", ["<i> isn't a tag\u200e é AT&T"]],
  ["<ruby>千<rp>(</rp><rt>せん</rt><rp>)</rp>と<rp>(<rt><i>と</i></ruby>の神隠し", ["", "千と", "の神隠し"]],
  ["{sic} a < 3", ["{sic} a < 3"]],
])("%s is read as it is meant", (line, expected) => {
  expect(subtitleMarkup(line)).toEqual(expected);
});
