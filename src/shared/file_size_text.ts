const units = ["B", "KiB", "MiB", "GiB", "TiB"];

export function formatFileSize(bytes: number): string {
  if (bytes < 1) return "0 B";
  let size = bytes;
  let unit = 0;
  for (; size >= 1024 && unit < 4; unit++) size /= 1024;
  return `${size.toFixed(unit === 0 ? 0 : 2)} ${units[unit]}`;
}
