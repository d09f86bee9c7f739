/*
 * Checks that subtitles named like the film come before the others and that the list is cut to
 * 512.
 */
import { expect, test } from "vitest";
import { subtitlesForFilm } from "./film_subtitles.ts";
import type { TorrentFile } from "./torrent_contents.ts";

test("of thousands of subtitles a film gets its own first", () => {
  const file = (path: string, index: number): TorrentFile => {
    return { path, index, length: 10, offset: 0, isVideo: false, isSubtitle: path.endsWith(".srt"), isPadding: false };
  };
  const others = Array.from({ length: 20_000 }, (_, number) => `T/other ${number}.srt`);
  // The two matching subtitles stand behind 20,000 others here, yet have to come out first, which
  // leaves 510 places for the rest.
  const files = ["T/film.mkv", ...others, "T/Film.es.srt", "T/Subs/film/2.srt"].map(file);
  const found = subtitlesForFilm(files[0]!, files).map(({ path }) => path);
  expect([found.length, ...found.slice(0, 3)]).toEqual([512, "T/Film.es.srt", "T/Subs/film/2.srt", "T/other 0.srt"]);
});
