/*
 * Runs the search for local subtitles against real files on a test platform, and the sorting of
 * picked files on plain data. Both ways end in the same list of sources, which is compared by
 * name, with a star on the default. The tests share one platform and each writes to a folder of
 * its own, because a file left in a common folder would turn up in another test's results.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { discoverSubtitlesBesideFile } from "./discover_subtitles.ts";
import { subtitleSourcesFromPickedFiles } from "./picked_subtitles.ts";

let tested: TestPlatform;
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

/** The default one with a star. */
const namesOf = (sources: readonly TarvixSubtitlesSource[]) =>
  sources.map(({ name, selectedByDefault }) => `${name}${selectedByDefault ? "*" : ""}`);

test("the subtitles near a video are found, its own first", async () => {
  const { files, directories } = tested.platform;
  const folder = `${directories.temporary}/films`;
  await files.createFolder(`${folder}/Subs`);
  const contents = { "Film.mkv": "film", "Film.srt": "a", "Subs/Film.en.srt": "b", "other.txt": "c", "notes.txt": "" };
  for (const [name, content] of Object.entries(contents)) await files.write(`${folder}/${name}`, content);
  // One byte over 10 MiB: its name fits the film, yet it must be missing from the result.
  await files.write(`${folder}/Film.long.srt`, new Uint8Array(10 * 1024 * 1024 + 1));

  const found = await discoverSubtitlesBesideFile(`${folder}/Film.mkv`);
  // Only the exact name gets the star. A text file with another name is offered too, and what lies
  // in a subfolder keeps that folder in its name.
  expect(namesOf(found)).toEqual(["Film.srt*", "Subs/Film.en.srt", "other.txt"]);
  expect(found[0]).toMatchObject({ content: "a", urls: [`${folder}/Film.srt`] });
  // A missing video, a document address and a path outside the application's folders each give an
  // empty list, not an error.
  for (const path of [`${folder}/gone.mkv`, "content://lumora/1", "/etc/passwd"]) {
    expect(await discoverSubtitlesBesideFile(path), path).toEqual([]);
  }
});

test("where several videos lie, none shows the subtitles of another", async () => {
  const { files, directories } = tested.platform;
  const folder = `${directories.temporary}/holidays`;
  await files.createFolder(`${folder}/Subs/Playa`);
  // "boda 2.es.srt" also begins with "boda", so a plain comparison of beginnings would wrongly
  // give it to boda.mp4. "Subs/Playa/2.srt" is tied to its video by the folder's name alone.
  const names = ["boda.mp4", "boda.srt", "boda 2.mkv", "boda 2.es.srt", "Playa.mkv", "Subs/Playa/2.srt", "notas.srt"];
  for (const name of [...names, "Vacaciones.mkv"]) await files.write(`${folder}/${name}`, "a");
  const found = async (video: string) => namesOf(await discoverSubtitlesBesideFile(`${folder}/${video}`));
  // This video has no subtitle of its own. It is offered the one file that belongs to no video,
  // and without a star.
  expect(await found("Vacaciones.mkv")).toEqual(["notas.srt"]);
  expect(await found("boda.mp4")).toEqual(["boda.srt*", "notas.srt"]);
  expect(await found("boda 2.mkv")).toEqual(["boda 2.es.srt*", "notas.srt"]);
  expect(await found("Playa.mkv")).toEqual(["Subs/Playa/2.srt*", "notas.srt"]);
});

test("a film's own subtitle is found whatever its name, and read in the letters of its language", async () => {
  const { files, directories } = tested.platform;
  const folder = `${directories.temporary}/signs`;
  await files.createFolder(folder);
  await files.write(`${folder}/Film #1?.mkv`, "film");
  // The name holds # and ?, which would cut it short if the path were read as a URL. The three
  // bytes spell "При" in Windows-1251, and the "ru" in the name is what points to that encoding.
  await files.write(`${folder}/Film #1?.ru.srt`, Uint8Array.from([0xcf, 0xf0, 0xe8]));
  const found = await discoverSubtitlesBesideFile(`${folder}/Film #1?.mkv`);
  expect(found).toMatchObject([{ name: "Film #1?.ru.srt", content: "При", language: "ru", selectedByDefault: true }]);
});

test("files that were picked with a video are offered when they can be read", () => {
  // 0xF1 alone is not valid UTF-8; in Windows-1252 it is "ñ".
  const bytes = new Uint8Array([0xf1]);
  const entries = [
    { name: "subs\\extras.srt", bytes },
    { name: "Movie.srt", bytes: [0xf1], uri: "content://x" },
    { name: "Movie.en.srt", bytes, uri: "" },
    { name: "empty.srt", bytes: new Uint8Array() },
    { name: "text.srt", bytes: "text" },
    5,
  ];
  const sources = subtitleSourcesFromPickedFiles(entries, "Movie.mkv");
  // Movie.en.srt sorts first, but the star goes to the exact match, Movie.srt. The backslash of
  // the first entry has become a slash, and bytes given as a plain array count like a Uint8Array.
  expect(namesOf(sources)).toEqual(["Movie.en.srt", "Movie.srt*", "subs/extras.srt"]);
  expect(sources.map(({ content, urls }) => [content, urls])).toEqual([
    ["ñ", null],
    ["ñ", ["content://x"]],
    ["ñ", null],
  ]);
  expect(subtitleSourcesFromPickedFiles(null, null)).toEqual([]);
  // With isOwn false the file is still listed but can't become the default.
  const besideOthers = [{ name: "notes.srt", bytes, isOwn: false }];
  expect(namesOf(subtitleSourcesFromPickedFiles(besideOthers, "Movie.mkv"))).toEqual(["notes.srt"]);
});
