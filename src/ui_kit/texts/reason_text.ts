import { PlatformError } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "./app_localizations.ts";

/** A failure whose message is a sentence for the viewer, in their language. */
export class ExplainedError extends Error {}

/** What the platform refuses, by its code. Spanish, English. */
const refusals = {
  forbidden: ["La aplicación no tiene acceso a ese lugar.", "The application has no access to that place."],
  not_found: ["Ya no está donde estaba.", "It is no longer where it was."],
  no_space: ["No hay espacio suficiente en el dispositivo.", "There isn't enough space on the device."],
  timeout: ["El servidor no respondió a tiempo.", "The server didn't answer in time."],
  unreachable: ["No se pudo llegar al servidor.", "The server couldn't be reached."],
  saf_permission_cancelled: [
    "Elige una carpeta en la que se puedan guardar las descargas.",
    "Choose a folder in which downloads can be saved.",
  ],
} as const satisfies Record<string, readonly [spanish: string, english: string]>;

type Refusal = keyof typeof refusals;

/** For a failure that comes to the same as one of the platform's. */
export function refusalText(code: Refusal): string {
  const [spanish, english] = refusals[code];
  return pick<string>(spanish, english);
}

/** Why something failed, for the viewer. Words that nobody wrote for them go to the log instead. */
export function reasonText(error: unknown): string {
  if (error instanceof ExplainedError || isOfPlayer(error)) return error.message;
  log(`A failure without words for the viewer: ${errorText(error)}`);
  if (error instanceof PlatformError && Object.hasOwn(refusals, error.code)) return refusalText(error.code as Refusal);
  return pick("Algo salió mal. Inténtalo de nuevo.", "Something went wrong. Try again.");
}

/** The players explain themselves. */
function isOfPlayer(error: unknown): error is PlatformError {
  return error instanceof PlatformError && error.code.startsWith("ERROR_CODE_");
}
