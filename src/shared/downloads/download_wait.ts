/** What a download that goes on by itself waits for, in the words of the user: Spanish, English. */
export const downloadWaits = {
  connection: ["Esperando la conexión a internet", "Waiting for the internet connection"],
} as const satisfies Readonly<Record<string, readonly [spanish: string, english: string]>>;

export type DownloadWait = keyof typeof downloadWaits;

export function downloadWaitOf(value: unknown): DownloadWait | null {
  return typeof value === "string" && Object.hasOwn(downloadWaits, value) ? (value as DownloadWait) : null;
}
