const mostPlausible = 999_999_999;

/** Bits per second; null when unknown. Some manifests count in thousandths, which no film could need. */
export function normaliseBandwidth(declared: number | null): number | null {
  if (declared === null || declared < 1) return null;
  let rate = declared;
  while (rate > mostPlausible) rate = Math.round(rate / 1000);
  return rate;
}

/** Empty when it is unknown. */
export function rateText(rate: number | null): string {
  if (rate === null) return "";
  return rate < 1_000_000 ? `${Math.max(1, Math.trunc(rate / 1000))} kb/s` : `${(rate / 1_000_000).toFixed(1)} Mb/s`;
}

/** What follows the resolution in the name of a quality. */
export function bandwidthSuffix(rate: number | null): string {
  return rate === null ? "" : ` · ${rateText(rate)}`;
}

export function bytesOf(durationSeconds: number, bitsPerSecond: number): number {
  return Math.round((durationSeconds * bitsPerSecond) / 8);
}
