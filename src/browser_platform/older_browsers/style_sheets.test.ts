import { globSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

/** Has no substitute where it is missing: a rule that contains it has no effect there. */
const unknownToTelevisions = /color-mix\(|light-dark\(|rgb\(from |:popover-open|:dir\(|subgrid|@starting-style|@scope/;

test("style sheets use nothing that the browsers of televisions lack", () => {
  const sheets = globSync("src/**/*.css");
  expect(sheets.length).toBeGreaterThan(100);
  expect(sheets.filter((path) => unknownToTelevisions.test(readFileSync(path, "utf8")))).toEqual([]);
});
