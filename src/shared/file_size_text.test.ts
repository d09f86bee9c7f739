import { expect, test } from "vitest";
import { formatFileSize } from "./file_size_text.ts";

test("sizes of files", () => {
  const sizes = [0, 1023, 1536, 3 * 1024 ** 3, 3 * 1024 ** 5];
  expect(sizes.map((size) => formatFileSize(size))).toEqual(["0 B", "1023 B", "1.50 KiB", "3.00 GiB", "3072.00 TiB"]);
  const short = [1023, 1024 ** 2, 2 * 1024 ** 4].map((size) => formatFileSize(size, { decimals: 1, upTo: "GiB" }));
  expect(short).toEqual(["1023 B", "1.0 MiB", "2048.0 GiB"]);
});
