import { expect, test } from "vitest";
import { ownersOfSubtitles } from "./subtitle_owners.ts";
import { subtitlesBeside } from "./subtitles_beside.ts";

const mebibyte = 1024 * 1024;

test("long texts beside a film don't keep its subtitles from coming, and come only as far as there is room", () => {
  const long = [..."abcdefg"].map((letter) => ({ name: `${letter}.sub`, size: 10 * mebibyte }));
  const files = [
    ...long,
    { name: "Film.long.srt", size: 10 * mebibyte + 1 },
    { name: "Film.en.srt", size: 9 * mebibyte },
    { name: "other.txt", size: 5 * mebibyte },
    { name: "Film.srt", size: 6 * mebibyte },
    { name: "small.srt", size: 1 },
  ];
  const found = subtitlesBeside("Film.mkv", files).map(({ file }) => file.name);
  expect(found).toEqual(["Film.srt", "Film.en.srt", "small.srt", "other.txt", "a.sub", "b.sub", "c.sub", "d.sub"]);
});

test("a subtitle belongs to the video that its name, its folder or its episode tells", () => {
  const videos = ["S/Show.S01E01.1080p.mkv", "S/Show.S01E02.1080p.mkv"];
  const subtitles = {
    "S/Show.S01E02.1080p.es.srt": "video",
    "S/Subs/Show.S01E02.1080p/2.srt": "video",
    "S/Subs/Show 1x02.srt": "video",
    "S/Show.S01E01.1080p.srt": "otherVideo",
    "S/Subs/Show.S01E01.1080p/2.srt": "otherVideo",
    "S/Subs/Show - s1e1 #1?.srt": "otherVideo",
    "S/notes.srt": "unknown",
  };
  const names = [...videos, ...Object.keys(subtitles)];
  expect(Object.fromEntries(ownersOfSubtitles(videos[1]!, names))).toEqual(subtitles);
});
