/*
 * Checks the numbering with one name three times among others: its repeats get 2 and 3.
 */
import { expect, test } from "vitest";
import { numberOfSameName } from "./same_names.ts";

test("only what has the name of an earlier one is numbered", () => {
  const names = ["Alba", "Delta", "Alba", "Norte", "Alba"];
  expect(names.map((_, index) => numberOfSameName(names, index))).toEqual([null, null, 2, null, 3]);
});
