/*
 * Logs a line under the DLNA name, ending in the error's text when one is given.
 */
import { errorText, log } from "../../shared/log.ts";

export function logDlna(text: string, error?: unknown): void {
  log(error === undefined ? text : `${text} ${errorText(error)}`, { name: "lumora_cast.dlna", level: 0 });
}
