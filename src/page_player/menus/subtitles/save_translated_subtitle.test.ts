/*
 * Checks on real temporary folders where a translated subtitle ends up: beside a local film, among
 * the downloads, or in the folder granted for a torrent. Each test gets a fresh user folder and
 * platform through the two shared variables, which are set up before it and cleared away after it.
 */
import { mkdtemp, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { channelNames, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { defaultTorrentOptions } from "../../../player_kit/sources/torrent_options.ts";
import { setLogSink } from "../../../shared/log.ts";
import { saveTranslatedSubtitleFile } from "./save_translated_subtitle.ts";

let user: string;
let tested: TestPlatform;
beforeEach(async () => {
  setLogSink(null);
  // The system's temporary folder can be a symbolic link, as on macOS, so the real path is taken.
  user = await realpath(await mkdtemp(join(tmpdir(), "lumora-user-")));
  tested = await createTestPlatform({ settings: { userFolders: [user] } });
  setPlatform(tested.platform);
});
afterEach(async () => {
  await tested.close();
  await rm(user, { recursive: true });
});

/**
 * Without a download directory the subfolder is null as well, so such a film has no torrent folder
 * in its settings and its type decides the place.
 */
const film = (type: TarvixDataSource["type"], url: string, downloadDirectory: string | null = null) =>
  createDataSource({
    type,
    url,
    bufferingConfiguration: defaultBuffering,
    torrentConfiguration: {
      ...defaultTorrentOptions,
      downloadDirectory,
      downloadSubfolder: downloadDirectory && "btih_a",
    },
  });

test("a translation lies beside its film, and never takes the place of another file", async () => {
  const { files, directories } = tested.platform;
  await files.write(`${directories.documents}/film.mp4`, "film");
  const save = (text: string) =>
    saveTranslatedSubtitleFile(
      "../Season 1\\Film?.EN.srt",
      "es",
      text,
      film("file", `${directories.documents}/film.mp4`),
    );
  // The ".." falls away, the backslash parts a folder from the file, and "?" becomes a space. Only
  // ".srt" is taken off, so ".EN" stays before the added "es".
  const first = await save("one");
  expect(first).toBe(`${directories.documents}/Season 1/Film .EN.es.srt`);
  // The same text finds its own file again; another text gets a number.
  expect(await save("one")).toBe(first);
  expect(await save("two")).toBe(`${directories.documents}/Season 1/Film .EN.es (2).srt`);
  expect(await files.readText(first!)).toBe("one");
});

test("without a place beside the film it goes to the downloads", async () => {
  // No film, a film from the network and a file that isn't the user's all end in the downloads.
  // The name ".." leaves no usable part, hence "subtitle".
  for (const source of [null, film("network", "https://a/b"), film("file", "/etc/passwd")]) {
    expect(await saveTranslatedSubtitleFile("..", "es", "text", source)).toMatch(
      /downloads_Lumora\/translated_subtitles\/subtitle\.es\.srt$/,
    );
  }
});

test("the subtitle of a torrent goes into the folder that the user granted for it", async () => {
  await writeFile(join(user, "x"), "");
  const folders = tested.platform.channel(channelNames.folders);
  const directory = await folders.invoke("grant", { path: user, use: "downloads" });
  const source = film("torrent", "magnet:?xt=urn:btih:a", directory);
  const saved = [];
  // Saved one after another, because each call has to see the files of the calls before it.
  for (const text of ["one", "two", "one"]) saved.push(await saveTranslatedSubtitleFile("a.srt", "es", text, source));
  expect(saved[2]).toBe(saved[0]);
  const content = await Promise.all(
    ["a.es.srt", "a.es (2).srt"].map((name) => readFile(join(user, "btih_a", name), "utf8")),
  );
  expect(content).toEqual(["one", "two"]);
});
