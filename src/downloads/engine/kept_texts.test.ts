/*
 * Checks that keptTextNow finds a stored text by either of its languages and answers in the
 * current one.
 */
import { expect, test } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { keptTextNow } from "./kept_texts.ts";

test("what was stored in one language is read in the other; anything else stays", () => {
  const read = (locale: string) => {
    // The locale is all that the choice of language needs from the platform here.
    setPlatform({ device: { locale } } as Platform);
    return ["Completada", "Original quality", "El servidor rechazó la descarga.", "720p"].map(keptTextNow);
  };
  // The refusal is found in downloadFaults; "720p" is in neither table.
  expect(read("en")).toEqual(["Completed", "Original quality", "The server refused the download.", "720p"]);
  expect(read("es")).toEqual(["Completada", "Calidad original", "El servidor rechazó la descarga.", "720p"]);
});
