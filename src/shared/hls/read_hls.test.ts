import { expect, test } from "vitest";
import { countHlsLines } from "./hls_lines.ts";
import { type HlsPlaylist, isHlsMaster, readHls } from "./read_hls.ts";

const read = (text: string): HlsPlaylist => readHls(`#EXTM3U\n${text}`, "https://a.b/c/list.m3u8?k=1");

test("a master playlist tells its variants and renditions, each with the lines where it stands", () => {
  const playlist = read(
    [
      "",
      '#EXT-X-MEDIA:TYPE=audio,GROUP-ID="g",NAME="Voz, clara",LANGUAGE="es",DEFAULT=yes,URI="../es.m3u8"\r',
      '#EXT-X-MEDIA:TYPE=CLOSED-CAPTIONS,URI="file:///etc/passwd"',
      '#EXT-X-STREAM-INF:BANDWIDTH=9,AVERAGE-BANDWIDTH=8,RESOLUTION=16x9,CODECS="a,b",AUDIO="g",SUBTITLES="s"',
      "# a remark",
      "high/1.m3u8",
    ].join("\n"),
  );
  expect(isHlsMaster(playlist)).toBe(true);
  expect(playlist.renditions).toMatchObject([
    {
      ...{ line: 3, type: "AUDIO", url: "https://a.b/es.m3u8", name: "Voz, clara", language: "es", group: "g" },
      isDefault: true,
    },
    { line: 4, url: null, name: null, isDefault: false },
  ]);
  expect(playlist.variants).toEqual([
    {
      ...{ lines: [5, 7], url: "https://a.b/c/high/1.m3u8", width: 16, height: 9, bandwidth: 9, averageBandwidth: 8 },
      ...{ codecs: "a,b", audioGroup: "g", subtitleGroup: "s" },
    },
  ]);
});

test("a media playlist tells where each segment lies, what comes before it and what it is encrypted with", () => {
  const { segments, ...about } = read(
    [
      "#EXT-X-TARGETDURATION:6",
      '#EXT-X-MAP:URI="film.mp4",BYTERANGE="50"',
      "#EXTINF:5.5,A title",
      "#EXT-X-BYTERANGE:100@50",
      "film.mp4",
      "#EXTINF:?",
      "#EXT-X-BYTERANGE:30",
      "film.mp4",
      '#EXT-X-KEY:METHOD=AES-128,URI="k"',
      "#EXTINF:2",
      "//c.d/e f.ts?sign=%20#1",
      "#EXT-X-KEY:METHOD=none",
      "data:,",
      "#EXT-X-ENDLIST",
    ].join("\r"),
  );
  const beginning = { url: "https://a.b/c/film.mp4", range: { start: 0, length: 50 } };
  const piece = (url: string | null, durationSeconds: number, range: object | null, encryption: string | null) => ({
    ...{ url, durationSeconds, range, encryption, beginning },
  });
  expect(segments).toEqual([
    piece(beginning.url, 5.5, { start: 50, length: 100 }, null),
    piece(beginning.url, 0, { start: 150, length: 30 }, null),
    piece("https://c.d/e%20f.ts?sign=%20#1", 2, null, "AES-128"),
    piece(null, 0, null, null),
  ]);
  expect(about).toMatchObject({ durationSeconds: 7.5, targetDurationSeconds: 6, isEncrypted: true, hasEnded: true });
});

test.each([
  ["#EXTINF:2,\na.ts", false],
  ["#EXT-X-PLAYLIST-TYPE:VOD\n#EXTINF:2,\na.ts", true],
])("%j has ended: %s", (text, expected) => {
  expect(read(text).hasEnded).toBe(expected);
});

test.each([
  ["", 0],
  ["a", 1],
  ["a\r\n\r\n\rb\n", 4],
])("%j has %s lines", (text, expected) => {
  expect(countHlsLines(text)).toBe(expected);
});
