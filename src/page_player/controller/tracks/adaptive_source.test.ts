/*
 * Checks how HLS and DASH manifests turn into the menus of a film. A local HTTP server serves what
 * a test puts into `pages` and notes each request in `asked`; both are emptied before each test.
 * The usual path is to create a state, run `setupAdaptiveSource` on it and look at its signals.
 * The DASH parser and `isAdaptiveSource` are called directly, without the server.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { parseDashManifest } from "../../../player_kit/manifest/dash_manifest.ts";
import { setLogSink } from "../../../shared/log.ts";
import { createTestState } from "../testing/test_state.ts";
import { isAdaptiveSource, setupAdaptiveSource } from "./adaptive_source.ts";
import { applyQualityPreference } from "./quality.ts";
import { setSubtitlesSource } from "./subtitle_choice.ts";
import { loadSubtitleSegments } from "./subtitle_segments.ts";

/**
 * A string is sent as a whole with status 200. A function takes over the response and may leave it
 * open.
 */
type Answer = string | ((request: IncomingMessage, response: ServerResponse) => void);
const pages = new Map<string, Answer>();
const asked: string[] = [];
const server = createServer((request, response) => {
  // Noted before the answer, so requests that fail or hang are counted too. An address without a
  // page gets a 404.
  asked.push(request.url!);
  const page = pages.get(request.url!);
  if (typeof page === "function") page(request, response);
  else response.writeHead(page === undefined ? 404 : 200).end(page);
});
let tested: TestPlatform;
let site = "";
beforeAll(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  setPlatform(tested.platform);
  // Port 0 lets the system pick a free one. `site` is therefore known only once this has run, too
  // late for the tables of `test.each`, which are built when the file loads.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  // Some answers here never end, and `close` waits for open connections, so these are cut first.
  server.closeAllConnections();
  server.close();
  await tested.close();
});
beforeEach(() => {
  pages.clear();
  // Emptied in place, because the server holds on to this very array.
  asked.length = 0;
});
// Done here and not at the end of a test, so that a failed one does not leave its clock to the
// next.
afterEach(() => vi.useRealTimers());

const lines = (...text: string[]) => `#EXTM3U\n${text.join("\n")}\n`;
/**
 * `variant("640x360", 800_000)` gives the line with the bandwidth and size, then the address
 * "640x360.m3u8".
 */
const variant = (size: string, rate: number) => `#EXT-X-STREAM-INF:BANDWIDTH=${rate},RESOLUTION=${size}\n${size}.m3u8`;
const rendition = (type: string, name: string, more: string) => `#EXT-X-MEDIA:TYPE=${type},NAME="${name}",${more}`;
/**
 * `pieces(3)` lists 0.vtt, 1.vtt and 2.vtt of six seconds each, which begin at 0, 6 and 12
 * seconds.
 */
const pieces = (count: number) =>
  lines("#EXT-X-TARGETDURATION:6", ...Array.from({ length: count }, (_, place) => `#EXTINF:6.0,\n${place}.vtt`));

/**
 * Has its traps: a comma inside a quoted name, a remark between two qualities, qualities out of
 * order, and subtitles whose address the first test leaves without a page.
 */
const master = lines(
  rendition("AUDIO", "Español, España", 'GROUP-ID="a",LANGUAGE="es",DEFAULT=YES'),
  rendition("AUDIO", "English", 'GROUP-ID="a",LANGUAGE="en"'),
  rendition("SUBTITLES", "Español", 'URI="subs/es.m3u8",DEFAULT=YES'),
  rendition("SUBTITLES", "Gone", 'URI="subs/gone.m3u8"'),
  rendition("SUBTITLES", "English", 'URI="subs/en.m3u8"'),
  variant("1280x720", 3_000_000),
  "# a remark",
  variant("640x360", 800_000),
  variant("1920x1080", 6_000_000),
);

// "Gone" answers 404 and is missing from the menu, without harm to the others. The Spanish
// subtitles have three pieces and stay segmented, while the English ones have a single piece and
// become a plain file. Addresses are resolved against the subtitle playlist, hence "/subs/1.vtt".
test("an HLS film fills the menus with its qualities, sounds and subtitles", async () => {
  pages.set("/film.m3u8", master);
  pages.set("/subs/es.m3u8", pieces(3));
  pages.set("/subs/en.m3u8", lines("#EXTINF:60,", "en.vtt"));
  const { state, source } = createTestState(`${site}/film.m3u8`);
  // Three letters here and "en" in the manifest: the two have to match for index 1 to be chosen.
  state.pendingAudioSelection = { language: "eng" };
  await setupAdaptiveSource(state, source);
  // An entry of height 0 leads, and the others keep the order of the manifest.
  expect(state.videoTracks.value.map(({ height }) => height)).toEqual([0, 720, 360, 1080]);
  expect(state.manifestAudioTracks.value?.map(({ label }) => label)).toEqual(["Español, España", "English"]);
  expect(state.selectedAudioTrack.value?.index).toBe(1);
  expect(state.subtitleSources.value).toMatchObject([
    {
      name: "Español",
      selectedByDefault: true,
      segmented: true,
      segmentDurationMs: 6000,
      segments: [{ start: 0 }, { start: 6000, end: 12_000, address: `${site}/subs/1.vtt` }, { start: 12_000 }],
    },
    { name: "English", segmented: false, urls: [`${site}/subs/en.vtt`] },
  ]);

  // One of its renditions under the same address
  pages.set("/film.m3u8", lines("#EXTINF:60,", "1.ts"));
  // The page now lists no qualities, so the four tracks must come from the first reading of this
  // address. With `useManifestVideoTracks` off they are not offered as qualities.
  const later = createTestState(`${site}/film.m3u8`, { useManifestVideoTracks: false });
  await setupAdaptiveSource(later.state, later.source);
  expect([later.state.videoTracks.value.length, later.state.qualityTracks.value.length]).toEqual([4, 0]);
});

test.each([
  ["auto", "quality 0 0"],
  ["low", "quality 360 800000"],
  ["medium", "quality 720 3000000"],
  ["high", "quality 1080 6000000"],
] as const)("the quality %s", async (qualityFirst, expected) => {
  // The manifest comes with the source, so the server is not needed. Unlike `videoTracks`,
  // `qualityTracks` is sorted by height: low takes 360, medium 720 and high 1080, while auto is
  // told as 0 and 0. Without a list, each preference falls back to that.
  const { state, source, told } = createTestState("film.m3u8", { manifestContent: master, qualityFirst });
  await setupAdaptiveSource(state, source);
  await applyQualityPreference(state, source);
  expect(state.qualityTracks.value.map(({ height }) => height)).toEqual([0, 360, 720, 1080]);
  expect(told).toEqual([expected]);
  state.qualityTracks.value = [];
  await applyQualityPreference(state, source);
  expect(told.at(-1)).toBe("quality 0 0");
});

/**
 * Writes parts of 1 MiB until the buffer is full and goes on at each "drain", without an end. The
 * reader has to stop by itself, or the test would hang. The filling is lines of "#", which a
 * playlist may contain.
 */
const endless = (start: string | Uint8Array) => (_: IncomingMessage, response: ServerResponse) => {
  const part = Buffer.alloc(1024 * 1024, "#\n");
  const more = () => {
    while (response.write(part));
  };
  response.on("drain", more).write(start);
  more();
};
// `tracks` includes the entry of height 0: one quality makes 2, and of 70,000 qualities 256 are
// kept, which makes 257. A missing or empty page is asked for twice, the others once.
test.each<[string, Answer, { tracks?: number; requests?: number }]>([
  ["missing", (_, response) => void response.writeHead(404).end(), { requests: 2 }],
  ["empty", "  \n", { requests: 2 }],
  ["something else", "<html><p>Log in", {}],
  ["endless", endless("#EXTM3U\n"), {}],
  ["the film itself", endless(new Uint8Array(8)), {}],
  ["full of qualities", lines(`${variant("1x1", 1)}\n`.repeat(70_000)), { tracks: 257 }],
  ["one long line", lines(`#EXT-X-STREAM-INF:${"A".repeat(4_000_000)}`, "a"), { tracks: 2 }],
  ["full of commas", lines(`#EXT-X-STREAM-INF:${",".repeat(4_000_000)}`, "a"), { tracks: 2 }],
  ["XML with entities of its own", '<!DOCTYPE a [<!ENTITY b "c">]><MPD><AdaptationSet mimeType="audio/x"/></MPD>', {}],
  ["deep XML", "<a>".repeat(1_000_000), {}],
])("a manifest that is %s does no harm", async (_, answer, { tracks = 0, requests = 1 }) => {
  pages.set("/film", answer);
  // The address has no ending that tells the format, so it is given here.
  const { state, source } = createTestState(`${site}/film`, { videoFormat: "hls" });
  await setupAdaptiveSource(state, source);
  expect([state.videoTracks.value.length, state.manifestAudioTracks.value ?? []]).toEqual([tracks, []]);
  expect(asked).toHaveLength(requests);
});

test("what a manifest says is dropped at once when another film is opened", async () => {
  // The page never answers, so `setup` can end only by being dropped.
  pages.set("/slow.m3u8", () => {});
  const { state, source } = createTestState(`${site}/slow.m3u8`);
  const setup = setupAdaptiveSource(state, source);
  // Waits until the request has arrived, so that the change of film falls in the middle of it.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  state.beginGeneration();
  // A copy: the same film by its fields, but another object.
  state.dataSource.value = { ...source };
  await setup;
  expect(state.manifestAudioTracks.value).toBeNull();
});

const set = (about: string, inside = "") => `<AdaptationSet ${about}>${inside}</AdaptationSet>`;
const quality = (about: string) => `<Representation id="v" bandwidth="5" ${about}/>`;
const file = (path: string) => `<Representation><BaseURL>${path}</BaseURL></Representation>`;
// A frame rate given as a fraction becomes 0, and the mime type follows from the codecs, not from
// the container. The width "abc" ends the reading: what stands before it is kept, while the
// quality and the sound after it are missing. Of the subtitles, the one with a "file:" address and
// the one without an address are left out.
test.each([
  [
    "qualities",
    set(
      'mimeType="video/mp4"',
      quality('width="16" height="9" frameRate="25" codecs="avc1.4d401f"') + quality('frameRate="30000/1001"'),
    ),
    {
      videoTracks: [
        { id: "v", width: 16, height: 9, bitrate: 5, frameRate: 25, codecs: "avc1.4d401f", mimeType: "video/avc" },
        { id: "v", width: 0, height: 0, bitrate: 5, frameRate: 0, codecs: null, mimeType: null },
      ],
    },
  ],
  [
    "a type that stands at the qualities",
    set("", quality('mimeType="video/mp4" width="16" height="9"')),
    { videoTracks: [{ width: 16 }] },
  ],
  [
    "what comes before a fault",
    set('mimeType="audio/mp4" lang="es" label="Voz"') +
      set('mimeType="video/mp4"', quality('width="1"') + quality('width="abc"') + quality("")) +
      set('mimeType="audio/mp4"'),
    { audioTracks: [{ index: 0, label: "Voz", language: "es" }], videoTracks: [{ width: 1 }] },
  ],
  [
    "subtitles that are files on the web",
    `<BaseURL>text/</BaseURL>${set('mimeType="text/vtt" lang="es"', file("es.vtt?a=1&amp;b=2"))}${set('mimeType="text/vtt"', file("file:///etc/passwd"))}${set('mimeType="text/vtt"', "<Representation/>")}`,
    { subtitles: [{ name: "es", addresses: ["https://a.b/text/es.vtt?a=1&b=2"], isSegmented: false }] },
  ],
])("a DASH manifest lists %s", (_, inside, expected) => {
  const data = parseDashManifest(`<?xml version="1.0"?><MPD><Period>${inside}</Period></MPD>`, "https://a.b/c.mpd");
  // The empty lists stand for what a row does not mention, so an unexpected track fails the test.
  expect(data).toMatchObject({ videoTracks: [], audioTracks: [], subtitles: [], ...expected });
});

test.each([
  ["https://a.b/x.m3u8?k=1", null, true],
  ["https://a.b/x.mpd", null, true],
  ["https://a.b/x", "hls", true],
  ["https://a.b/x.mp4", null, false],
] as const)("%s (%s) is adaptive: %s", (url, videoFormat, expected) => {
  expect(isAdaptiveSource({ url, videoFormat })).toBe(expected);
});

test("subtitles in pieces are loaded around the position, in the order of time, and again after a failure", async () => {
  // The times are seconds and need two digits, as they are put into "00:11.000" unpadded.
  const cue = (start: number, end: number, text: string) => `WEBVTT\n\n00:${start}.000 --> 00:${end}.000\n${text}\n\n`;
  pages.set("/film.m3u8", lines(rendition("SUBTITLES", "es", 'URI="es.m3u8"'), variant("1x1", 1)));
  pages.set("/es.m3u8", pieces(20));
  for (let place = 0; place < 20; place++) pages.set(`/${place}.vtt`, "WEBVTT\n");
  pages.set("/1.vtt", cue(11, 13, "lasts into the next piece"));
  pages.set("/2.vtt", cue(11, 13, "lasts into the next piece") + cue(15, 16, "b"));
  // The first piece fails at first and gets its page later in the test.
  pages.delete("/0.vtt");
  const { state, source } = createTestState(`${site}/film.m3u8`);
  await setupAdaptiveSource(state, source);
  await setSubtitlesSource(state, state.subtitleSources.value[0]!);
  const ask = async (position: number) => {
    // Emptied each time, so an answer holds the requests of one call. Sorted, since the order in
    // which pieces arrive is of no interest here.
    asked.length = 0;
    await loadSubtitleSegments(state, position);
    return asked.toSorted();
  };
  // Only the date is faked; real timers keep the requests to the server going.
  vi.useFakeTimers({ toFake: ["Date"] });
  // At 0 the pieces that begin at 0, 6, 12 and 18 seconds are asked for. The same question right
  // after asks for nothing: three are loaded, and the failed one has to wait.
  expect(await ask(0)).toEqual(["/0.vtt", "/1.vtt", "/2.vtt", "/3.vtt"]);
  expect(await ask(0)).toEqual([]);
  pages.set("/0.vtt", cue(10, 12, "a"));
  vi.advanceTimersByTime(6000);
  // Six seconds later the failed piece is tried again. At 500 ms the piece that begins at 24
  // seconds has come within reach as well.
  expect(await ask(500)).toEqual(["/0.vtt", "/4.vtt"]);
  // Piece 0 arrived last, but its cue at 10 seconds stands first. The cue that is in both piece 1
  // and piece 2 appears once.
  expect(state.subtitleCues.value.map(({ texts }) => texts[0])).toEqual(["a", "lasts into the next piece", "b"]);
});
