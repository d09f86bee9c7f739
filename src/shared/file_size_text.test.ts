import { expect, test } from "vitest";
import { formatFileSize } from "./file_size_text.ts";

test("sizes of files", () => {
  const sizes = [0, 1023, 1536, 3 * 1024 ** 3, 3 * 1024 ** 5];
  expect(sizes.map(formatFileSize)).toEqual(["0 B", "1023 B", "1.50 KiB", "3.00 GiB", "3072.00 TiB"]);
});
