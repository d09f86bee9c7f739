import { formatFileSize } from "../../shared/file_size_text.ts";

/** Short, for the little room in the bars. */
export function formatCastBytes(count: number): string {
  return formatFileSize(count, { decimals: 1, upTo: "GiB" });
}
