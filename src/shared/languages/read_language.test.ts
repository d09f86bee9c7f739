/*
 * Checks which language tag comes out of written tags, track labels and file paths, and that very
 * long names are still read.
 */
import { expect, test } from "vitest";
import { languageOfFileName, languageTag, splitLabel } from "./read_language.ts";

test.each([
  ["pt_BR", "pt-BR"],
  [" Latin  American Spanish ", "es-419"],
  ["lat", "es-419"],
  ["jp", "ja"],
  ["Canadian", "fr-CA"],
  ["Canadian English", "en-CA"],
  ["kat", "ka"],
  ["und", null],
  ["unknown", null],
  ["English - SDH", null],
  [null, null],
])("the language of %s", (text, tag) => {
  expect(languageTag(text)).toBe(tag);
});

// After "en", "hi" is dropped as a mark; after "Film" it is Hindi. "ron" alone would read as
// Romanian: the user's folder is cut off first, and under /srv it lies above the two folders that
// are read.
test.each([
  ["Film.2020.es.forced.srt", "es"],
  ["Show.S01E02.pt.br.srt", "pt-BR"],
  ["Film.it.es.srt", "es"],
  ["Film.en.hi.srt", "en"],
  ["Film.hi.srt", "hi"],
  ["Subs/Spanish/2.srt", "es"],
  ["2_English.srt", "en"],
  ["Show - 01 [简日].ass", "zh-Hans"],
  ["Latin American.spa.srt", "es-419"],
  ["Film.Brazilian.por.forced.srt", "pt-BR"],
  ["Traditional.chi.srt", "zh-Hant"],
  ["Brazil.por.srt", "pt"],
  ["The French Dispatch.srt", null],
  ["Brazil.srt", null],
  ["Film.web.srt", null],
  ["Subs/Spanish/Season 1/2.srt", "es"],
  ["/home/ron/Videos/2.srt", null],
  ["C:\\Users\\Dan\\2.srt", null],
  ["/srv/ron/Videos/Film/2.srt", null],
])("the name of the file %s tells %s", (name, tag) => {
  expect(languageOfFileName(name)).toBe(tag);
});

test("a track's name of any length is read at its beginning, and a file's at its end", () => {
  expect(splitLabel(`English ${"1 ".repeat(10_000)}`).language).toBe("en");
  // Only the last 256 characters are looked at, which still hold "es".
  expect(languageOfFileName(`${"1.".repeat(10_000)}es.srt`)).toBe("es");
});
