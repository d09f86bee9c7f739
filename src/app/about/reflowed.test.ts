/*
 * Runs one sample licence through reflowed and compares the result line by line, so that joined
 * breaks and kept ones are checked together.
 */
import { expect, test } from "vitest";
import { reflowed } from "./reflowed.ts";

test("a licence fills the width of its page; headings, paragraphs and lists keep their lines", () => {
  // The line before (the "Software") is joined, because that bracket doesn't close after one to
  // three letters as "(a) " does. The first two lines are too short to be joined.
  const text = `The Licence
Copyright (c) Somebody

Permission is hereby granted, free of charge, to any person obtaining
  a copy of this software, to deal in it without any restriction, and
(the "Software") to use it, provided that the following conditions hold:
  (a) the notice is kept in all copies of the work and what derives of it;
  2. nobody is held liable for whatever comes of using this software;
* the end`;
  expect(reflowed(text).split("\n")).toEqual([
    "The Licence",
    "Copyright (c) Somebody",
    "",
    'Permission is hereby granted, free of charge, to any person obtaining a copy of this software, to deal in it without any restriction, and (the "Software") to use it, provided that the following conditions hold:',
    "  (a) the notice is kept in all copies of the work and what derives of it;",
    "  2. nobody is held liable for whatever comes of using this software;",
    "* the end",
  ]);
});
