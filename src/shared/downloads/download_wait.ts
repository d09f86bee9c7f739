export type DownloadWait = "connection" | "player";

/** What a download that goes on by itself waits for, in the words of the user. */
export const downloadWaits: Readonly<Record<DownloadWait, readonly [spanish: string, english: string]>> = {
  connection: ["Esperando la conexión a internet", "Waiting for the internet connection"],
  player: ["Esperando al reproductor", "Waiting for player"],
};

export function downloadWaitOf(value: unknown): DownloadWait | null {
  return typeof value === "string" && Object.hasOwn(downloadWaits, value) ? (value as DownloadWait) : null;
}
