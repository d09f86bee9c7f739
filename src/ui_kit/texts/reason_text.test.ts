/*
 * Checks which sentence the viewer gets for a failure, and whether the failure's own message
 * reaches the log.
 */
import { afterEach, expect, test } from "vitest";
import { type Platform, PlatformError, setPlatform } from "../../platform/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { ExplainedError, reasonText } from "./reason_text.ts";

// Otherwise the stub platform would stay in force after the test.
afterEach(() => setPlatform(null));

test.each<[string, unknown, text: string, isLogged: boolean]>([
  ["words for the viewer", new ExplainedError("El video ya no está."), "El video ya no está.", false],
  ["the words of a player", new PlatformError("ERROR_CODE_X", "Está dañado"), "Está dañado", false],
  [
    "a known refusal",
    new PlatformError("forbidden", "outside the folders"),
    "La aplicación no tiene acceso a ese lugar.",
    true,
  ],
  ["anything else", new TypeError("x is not a function"), "Algo salió mal. Inténtalo de nuevo.", true],
])("a failure with %s", (_, error, text, isLogged) => {
  // With no theme service registered, the device's language decides, hence the Spanish sentences.
  setPlatform({ device: { locale: "es" } } as Platform);
  const lines: string[] = [];
  setLogSink((line) => lines.push(line.text));
  expect(reasonText(error)).toBe(text);
  // Words shown to the viewer must stay out of the log; any others must be in it.
  expect(lines.some((line) => line.includes((error as Error).message))).toBe(isLogged);
});
