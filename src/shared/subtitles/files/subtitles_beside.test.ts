/*
 * Checks which files near a video are read as its subtitles, and to which video each belongs. The
 * first test runs the whole choice with its order and limits; the others go straight to the
 * ownership on which it rests. Names and sizes are enough, so no file is opened.
 */
import { expect, test } from "vitest";
import { ownersOfSubtitles } from "./subtitle_owners.ts";
import { subtitlesBeside } from "./subtitles_beside.ts";

const mebibyte = 1024 * 1024;

test("long texts beside a film don't keep its subtitles from coming, and come only as far as there is room", () => {
  // All seven have the same rank and size, so the stable sort leaves them from a to g.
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
  // The first four take 20 MiB and one byte of the 64. Four long ones bring that to 60 MiB and one
  // byte, so e, f and g no longer fit. Film.long.srt is one byte over the limit for a single file.
  expect(found).toEqual(["Film.srt", "Film.en.srt", "small.srt", "other.txt", "a.sub", "b.sub", "c.sub", "d.sub"]);
});

test("a subtitle belongs to the video that its name, its folder or its episode tells", () => {
  const videos = ["S/Show.S01E01.1080p.mkv", "S/Show.S01E02.1080p.mkv"];
  // As seen from the second video. The notes name no episode and lie in a folder that holds both
  // videos, so they may be of either.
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

test.each([
  [
    "T/Temporada 2/Capitulo 01.mp4",
    "T/Temporada 1/Capitulo 01.mp4",
    "T/Temporada 2/Capitulo 01.srt",
    "T/Temporada 1/Capitulo 01.srt",
  ],
  ["T/Temporada 2/01.mp4", "T/Temporada 1/01.mp4", "T/Subs/Temporada 2/01.es.srt", "T/Subs/Temporada 1/01.es.srt"],
  ["[T] Yoru - 02 [1080p].mkv", "[T] Yoru - 01 [1080p].mkv", "Subs/Yoru_-_02v2.srt", "Subs/Yoru_-_01.srt"],
  ["Moon.E02.1080p.mkv", "Moon.E01.1080p.mkv", "Moon 1x02.srt", "Moon.E01.es.srt"],
  ["Moon [720p][Cap.102].mkv", "Moon [720p][Cap.101].mkv", "Moon.S01E02.srt", "Moon Cap.101.srt"],
  ["Moon T1E02 720p.mkv", "Moon T1E01 720p.mkv", "Moon.S01E02.srt", "Moon T1E01.srt"],
  ["moon.s01e02.720p.mkv", "Sample/moon.s01e02-sample.mp4", "Moon.S01E02.srt", "Moon.S01E01.srt"],
  ["Film.mkv", "Extras/Making of.mkv", "Subs/English - 2.srt", "Extras/English.srt"],
  ["Luna.S01E01.mkv", "Marte.S01E01.mkv", "Moon 1x01.srt", "Marte 1x01.srt"],
  ["[T] Niño - 03 [720p].mkv", "Marte.2019.S01E01.mkv", "Nino 1x03.srt", "Marte 1x03.srt"],
  ["Luna US S01E01.mkv", "Luna.S01E01.mkv", "Luna US 1x01.srt", "Luna 1x01.srt"],
  ["Luna US S01E01.mkv", "Luna.S01E02.mkv", "Luna 1x01.srt", "Luna 1x02.srt"],
  ["Luna Temporada 2 Capitulo 1.mkv", "Luna Temporada 1 Capitulo 1.mkv", "Luna 2x01.srt", "Luna 1x01.srt"],
  ["[T] Luna 2nd Season - 01.mkv", "[T] Luna - 01.mkv", "Luna S02 EP01.srt", "Luna - 01.srt"],
  ["Luna Season 2 Episode 1.mkv", "Film.mkv", "Luna 2x01.srt", "Luna - 02.srt"],
])("of %s and %s, the first has %s and not %s", (video, other, own, foreign) => {
  // Only subtitles get an entry, in the order given, hence two values for four names.
  const owners = ownersOfSubtitles(video, [other, video, own, foreign]);
  expect([...owners.values()]).toEqual(["video", "otherVideo"]);
});
