let formattingLocale = "en-US";

/** The language of dates and numbers. */
export function setFormattingLocale(locale: string): void {
  formattingLocale = locale;
}

export type DatePattern = "dd MMMM yyyy" | "dd/MM/yyyy";

/** A date's day, month and year as the calendar on the wall shows them. */
export function formatDate(date: Date, pattern: DatePattern): string {
  const day = String(date.getDate()).padStart(2, "0");
  const year = String(date.getFullYear()).padStart(4, "0");
  if (pattern === "dd/MM/yyyy") return `${day}/${String(date.getMonth() + 1).padStart(2, "0")}/${year}`;
  return `${day} ${new Intl.DateTimeFormat(formattingLocale, { month: "long" }).format(date)} ${year}`;
}
