/*
 * Runs whole playlists through the analysis and compares the tracks, the title and the protection
 * that come out. The helper puts the #EXTM3U line first, so a test lists just what follows it. The
 * locale is fixed to Spanish because labels and messages depend on it.
 */
import { beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../../platform/index.ts";
import { setLogSink } from "../../../shared/log.ts";
import { analyzeHls } from "./hls_analysis.ts";

beforeAll(() => {
  setPlatform({ device: { locale: "es" } } as Platform);
  setLogSink(null);
});

/**
 * The blank title makes the analysis fall back to the name in the address, and relative addresses
 * in the playlists are resolved against this source.
 */
const about = { source: "https://a.b/c/list.m3u8?k=1", title: " ", headers: {}, mimeType: null, externalSubtitles: [] };
const analyze = (...lines: string[]) => analyzeHls(about, ["#EXTM3U", ...lines].join("\n"));

test("a master playlist offers its qualities, the best first, with their sounds and subtitles", () => {
  const { videoTracks, audioTracks, subtitleTracks, ...rest } = analyze(
    "",
    '#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="g",NAME="Voz, clara",LANGUAGE="es",DEFAULT=YES,URI="es.m3u8"',
    '#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",LANGUAGE="en",URI="/en.m3u8"',
    "#EXT-X-MEDIA:TYPE=CLOSED-CAPTIONS,NAME=a",
    '#EXT-X-MEDIA:TYPE=VIDEO,NAME=a,URI="b"',
    "#EXT-X-STREAM-INF:BANDWIDTH=9,AVERAGE-BANDWIDTH=800999,RESOLUTION=1280x720,AUDIO=g",
    "# a remark",
    "720.m3u8",
    "ignored.m3u8",
    "#EXT-X-STREAM-INF:BANDWIDTH=5000000000,RESOLUTION=1920x1080",
    "1080.m3u8\r",
    "#EXT-X-STREAM-INF:RESOLUTION=640",
    "640.m3u8",
    "#EXT-X-STREAM-INF:PROGRAM-ID=1",
    "some.m3u8",
  );
  // The number in an id is the place in the manifest, not in the sorted list. 800999 comes from
  // AVERAGE-BANDWIDTH, which goes before BANDWIDTH=9; 5000000000 is improbable and comes out as
  // 5000000. "ignored.m3u8" has no #EXT-X-STREAM-INF of its own and gives no quality.
  expect(videoTracks.map(({ id, label, url, bandwidth }) => [id, label, url, bandwidth])).toEqual([
    ["hls-video-1", "1080p · 5.0 Mb/s", "https://a.b/c/1080.m3u8", 5_000_000],
    ["hls-video-0", "720p · 800 kb/s", "https://a.b/c/720.m3u8", 800_999],
    ["hls-video-2", "640px", "https://a.b/c/640.m3u8", null],
    ["hls-video-3", "Calidad 4", "https://a.b/c/some.m3u8", null],
  ]);
  expect(audioTracks).toMatchObject([{ id: "hls-audio-3", label: "Voz, clara", groupId: "g", isDefault: true }]);
  expect(subtitleTracks).toMatchObject([{ id: "hls-subtitles-4", label: "en", url: "https://a.b/en.m3u8" }]);
  expect(rest).toMatchObject({ title: "list.m3u8", kind: "hls", durationSeconds: null, protected: false });
});

// A star marks the default sound.
test.each([
  ["", ["Voz*", "Otra"]],
  [",DEFAULT=YES", ["Voz", "Otra*"]],
])("a sound inside the video is a choice, and the usual one unless another%s is", (more, expected) => {
  const { audioTracks } = analyze(
    '#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="g",NAME="Voz"',
    `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="g",NAME="Otra",URI="b.m3u8"${more}`,
  );
  expect(audioTracks.map(({ label, isDefault }) => label + (isDefault ? "*" : ""))).toEqual(expected);
});

test("a media playlist is its only quality, and says when it is encrypted", () => {
  // METHOD=none is no encryption, and a length that can't be read adds nothing to the 2.5 seconds.
  const plain = analyze("#EXT-X-KEY:METHOD=none", "#EXTINF:2.5,a", "a.ts", "#EXTINF:?", "b.ts");
  expect(plain).toMatchObject({ durationSeconds: 2.5, protected: false });
  expect(plain.videoTracks).toMatchObject([{ id: "hls-video-original", label: "Calidad original", url: about.source }]);
  const encrypted = analyze('#EXT-X-KEY:METHOD=AES-128,URI="k"', "a.ts");
  expect(encrypted).toMatchObject({ protected: true, protectionReason: expect.stringContaining("segmentos cifrados") });
});

// 257 is one more than the limit, which holds for qualities and for tracks separately.
test.each([
  ["something else", "<html>", "no es un manifiesto HLS"],
  ["too many qualities", `#EXTM3U\n${"#EXT-X-STREAM-INF:A=1\na\n".repeat(257)}`, "demasiadas calidades"],
  ["too many tracks", `#EXTM3U\n${"#EXT-X-MEDIA:TYPE=AUDIO,URI=a\n".repeat(257)}`, "demasiadas pistas"],
  ["too many lines", `#EXTM3U\n${"\n".repeat(500_000)}`, "demasiadas líneas"],
])("%s is refused", (_, text, message) => {
  expect(() => analyzeHls(about, text)).toThrow(message);
});
