const units = ["B", "KiB", "MiB", "GiB", "TiB"];

interface SizeTextOptions {
  /** Default: 2. Whole bytes have none. */
  readonly decimals?: number;
  /** The largest unit; default: "TiB". */
  readonly upTo?: "GiB" | "TiB";
}

export function formatFileSize(bytes: number, { decimals = 2, upTo = "TiB" }: SizeTextOptions = {}): string {
  if (bytes < 1) return "0 B";
  let size = bytes;
  let unit = 0;
  for (; size >= 1024 && units[unit] !== upTo; unit++) size /= 1024;
  return `${size.toFixed(unit === 0 ? 0 : decimals)} ${units[unit]}`;
}

/** Short enough to stand beside others, as in the lists of downloads. */
export const formatByteSize = (bytes: number) => formatFileSize(bytes, { decimals: 1 });
