const units = ["B", "KiB", "MiB", "GiB", "TiB"];

export const formatFileSize = (bytes: number) => sizeText(bytes, 2);
/** Short enough to stand beside others, as in the lists of downloads. */
export const formatByteSize = (bytes: number) => sizeText(bytes, 1);

function sizeText(bytes: number, decimals: number): string {
  if (bytes < 1) return "0 B";
  let size = bytes;
  let unit = 0;
  for (; size >= 1024 && unit < 4; unit++) size /= 1024;
  return `${size.toFixed(unit === 0 ? 0 : decimals)} ${units[unit]}`;
}
