/** The day that an ISO text names, on the device's own calendar; null for any other text. */
export function isoDate(text: string | null | undefined): Date | null {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})(?:$|T)/.exec(text?.trim() ?? "")?.map(Number) ?? [];
  if (!year || !month || !day) return null;
  const date = new Date(year, month - 1, day);
  return date.getMonth() === month - 1 && date.getDate() === day ? date : null;
}
