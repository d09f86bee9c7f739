import { downloadFaults } from "../../shared/downloads/download_faults.ts";
import { pick } from "../../ui_kit/index.ts";

/** What is stored with a download as it was shown; the viewer may read another language since. Spanish, English. */
const texts = {
  queued: ["En cola", "Queued"],
  paused: ["Pausada", "Paused"],
  pausedByExit: ["Pausada al cerrar la aplicación", "Paused when the app was closed"],
  completed: ["Completada", "Completed"],
  failed: ["Falló", "Failed"],
  originalQuality: ["Calidad original", "Original quality"],
} as const satisfies Record<string, readonly [string, string]>;

export function keptText(name: keyof typeof texts): string {
  const [spanish, english] = texts[name];
  return pick(spanish, english);
}

/** Any other text stays as it is. */
export function keptTextNow(text: string): string {
  const known = [...Object.values(texts), ...Object.values(downloadFaults)].find((pair) =>
    pair.some((one) => one === text),
  );
  return known ? pick<string>(known[0], known[1]) : text;
}
