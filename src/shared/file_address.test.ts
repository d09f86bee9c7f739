import { expect, test } from "vitest";
import { fileAddress, pathOfFileAddress } from "./file_address.ts";

test.each([
  ["/films/a #1\\ñ.mkv", "file:///films/a%20%231%5C%C3%B1.mkv", "/films/a #1\\ñ.mkv"],
  ["C:\\Films/a b.mkv", "file:///C:/Films/a%20b.mkv", "C:/Films/a b.mkv"],
  ["\\\\nas\\films/a.mkv", "file://nas/films/a.mkv", "//nas/films/a.mkv"],
])("%s has a file address, which leads back to it", (path, address, plain) => {
  expect(fileAddress(path)).toBe(address);
  expect(pathOfFileAddress(address)).toBe(plain);
  expect(pathOfFileAddress(path)).toBe(path);
});
