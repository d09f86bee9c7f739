/*
 * Tests the DASH and progressive plans and the functions around them: names of files, stored tasks
 * and selections, summed-up playlists and corrected sizes. The helpers set, period and dash write
 * small manifests that go through the real analysis, so those plans are checked from the manifest
 * text onwards. request wraps an analysis together with one shared selection and work folder.
 */
import { beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../../platform/index.ts";
import { createSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { downloadTaskFromJson, downloadTaskToJson } from "../../../shared/downloads/download_task.ts";
import { analyzeDashManifest } from "../analysis/dash/dash_analysis.ts";
import { analyzeHls } from "../analysis/hls_analysis.ts";
import {
  createTrack,
  externalSubtitleTracks,
  type MediaAnalysis,
  mediaAnalysisFromJson,
  progressiveAnalysis,
} from "../analysis/media_analysis.ts";
import { selectionFromJson, selectionToJson, selectTracks, selectVideoTrack } from "../analysis/media_selection.ts";
import { buildDashPlan } from "./dash_plan.ts";
import { mediaFileExtension, sanitizeFileName } from "./file_names.ts";
import { summarizeHlsMediaPlaylist } from "./hls_plan.ts";
import { correctedHlsExpectedBytes } from "./media_download_planner.ts";
import { buildProgressivePlan } from "./progressive_plan.ts";
import { namesOfSoundInside } from "./track_names.ts";

// Names such as "Subtítulo 3" and the error messages are expected in Spanish.
beforeAll(() => setPlatform({ device: { locale: "es" } } as Platform));

const about = {
  source: "https://a.b/film.mp4",
  title: "A: film",
  headers: { a: "b" },
  mimeType: null,
  externalSubtitles: [],
};
/**
 * One stored choice that serves several tests: the sound is picked by the id that the DASH
 * analysis gives it, the subtitles by their labels alone.
 */
const everything = {
  videoId: "",
  videoLabel: "",
  audioIds: ["dash-audio-1-0"],
  subtitleLabels: ["English", "Español"],
};
const request = (analysis: MediaAnalysis) => ({
  taskId: "one",
  analysis,
  selection: selectionFromJson(everything),
  workFolder: "/w",
  skipSsl: false,
});
const subtitle = (name: string, ...urls: string[]) => createSubtitlesSource({ type: "network", name, urls });

// The type comes from the path and not from the query: "film.mp4?x=.ts" is saved as it is, while
// "film.TS?x" is merged into an MP4. An ending in "php" tells nothing and counts as mp4. The colon
// of the title is gone from the file name.
test.each([
  ["https://a.b/film.mp4?x=.ts", "A film.mp4", "/w/A film.mp4", false],
  ["https://a.b/film.TS?x", "A film.mp4", "/w/A film.mp4", true],
  ["https://a.b/film.php", "A film.mp4", "/w/A film.mp4", false],
  ["https://a.b/film.mkv", "A film.mkv", "/w/A film.mkv", false],
])("the plan of the file %s ends as %s", (source, outputFileName, outputPath, mux) => {
  const plan = buildProgressivePlan(request(progressiveAnalysis({ ...about, source }, 5)));
  expect(plan).toMatchObject({ outputFileName, outputPath, mux, expectedBytes: 5, expectedBytesExact: true });
  expect(plan.headers).toEqual({ a: "b" });
  // The plan goes through real JSON text, as a stored one would, so a field lost on the way would
  // show.
  expect(downloadTaskFromJson(JSON.parse(JSON.stringify(downloadTaskToJson(plan))))).toEqual(plan);
});

test("subtitles of one name get files of their own", () => {
  // The file address yields no track but still counts in the numbering. That is why the third
  // source has the id external-subtitle-2 and, its name being blank, is called "Subtítulo 3".
  const sources = [subtitle("English", "https://a.b/1.srt"), subtitle("x", "file:///x"), subtitle(" ", "http://a.b/2")];
  const externalSubtitles = externalSubtitleTracks([...sources, subtitle("English", "https://a.b/3.srt")]);
  expect(externalSubtitles.map(({ id, label }) => [id, label])).toEqual([
    ["external-subtitle-0", "English"],
    ["external-subtitle-2", "Subtítulo 3"],
    ["external-subtitle-3", "English"],
  ]);
  const selection = selectionFromJson({ subtitleIds: externalSubtitles.map(({ id }) => id) });
  const analysis = progressiveAnalysis({ ...about, externalSubtitles }, null);
  const { resources } = buildProgressivePlan({ ...request(analysis), selection });
  // The first resource is the film itself. An address without an extension ends as vtt, and the
  // second "English" gets a number so that it doesn't take the file of the first.
  expect(resources.slice(1).map(({ fileName }) => fileName)).toEqual([
    "subtitles/English.srt",
    "subtitles/Subtítulo 3.vtt",
    "subtitles/English 2.srt",
  ]);
});

/**
 * The rate is the same in the sets made here, which keeps the expected sizes easy to work out.
 */
const set = (about: string, file: string) =>
  `<AdaptationSet ${about}><Representation bandwidth="800000"><BaseURL>${file}</BaseURL></Representation></AdaptationSet>`;
const period = (...sets: string[]) => `<Period>${sets.join("")}</Period>`;
/**
 * The title "video" is also the name of the first resource, which brings about the clash checked
 * below. The length is 100 seconds.
 */
const dash = (inside: string, more = "") =>
  analyzeDashManifest({ ...about, title: "video" }, `<MPD mediaPresentationDuration="PT100S" ${more}>${inside}</MPD>`);
const [pictures, sound] = [set('contentType="video"', "v"), set('contentType="audio"', "a")];

test("a film of several files is merged beside them, whatever its title", () => {
  const plan = buildDashPlan(request(dash(period(pictures, sound, set('contentType="text" lang="English"', "t")))));
  // Pictures and sound at 800,000 bits per second over 100 seconds make 10,000,000 bytes each; the
  // subtitle adds nothing to the estimate. The merged film gets "video 2.mp4" because its first
  // part is already called video.mp4.
  expect(plan).toMatchObject({ outputFileName: "video.mp4", outputPath: "/w/video 2.mp4", expectedBytes: 20_000_000 });
  expect(plan.resources.map(({ fileName, role, selector }) => [fileName, role, selector])).toEqual([
    ["video.mp4", "video", "video"],
    ["audio_0.mp4", "audio", "audio"],
    ["subtitle_0.mp4", "muxSubtitle", "text"],
  ]);
  expect(plan.resources[2]!.names).toEqual({ name: null, language: "English", isForced: false });
  expect(downloadTaskFromJson(JSON.parse(JSON.stringify(downloadTaskToJson(plan))))).toEqual(plan);
  // With no separate sound in the manifest, the resource takes everything the video holds.
  expect(buildDashPlan(request(dash(period(pictures)))).resources[0]!.selector).toBe("all");
});

// The table is evaluated before beforeAll has run, so the analyses are wrapped in functions that
// are called inside the test, once the platform is set.
test.each([
  ["a live stream", () => dash(period(pictures), 'type="dynamic"'), "emisión en directo"],
  ["a film in parts", () => dash(period(pictures) + period(pictures)), "varias partes"],
  ["a lost manifest", () => ({ ...dash(period(pictures)), manifest: null }), "No se conservó"],
])("%s is not planned", (_, analysis, message) => {
  expect(() => buildDashPlan(request(analysis()))).toThrow(message);
});

// A beginning counts as a file to fetch, so one map and one segment make 2. The playlist of
// "a.php" has no end tag, hence hasEnded is false, and its ending tells nothing, so the fallback
// "ts" is used.
test.each([
  ["#EXTINF:2,\na.m4s?b.ts\n#EXTINF:3,\nb.m4s", { extension: "mp4", segmentCount: 2, durationSeconds: 5 }],
  ['#EXT-X-MAP:URI="i"\na.m4s', { extension: "mp4", segmentCount: 2 }],
  ["a.php", { extension: "ts", segmentCount: 1, hasEnded: false }],
  ["a.webvtt\n#EXT-X-ENDLIST", { extension: "vtt", hasEnded: true }],
])("a playlist of %j is summed up", (text, expected) => {
  expect(summarizeHlsMediaPlaylist("https://a.b/c", `#EXTM3U\n${text}`, "ts")).toMatchObject(expected);
});

// A rendition names the sound inside the video when it belongs to the video's group and has no
// address. One with a URI is a file of its own, and one of group "b" belongs to other videos.
test.each([
  ['GROUP-ID="a",NAME="Español",LANGUAGE="es-419"', { name: "Español", language: "es-419", isForced: false }],
  ['GROUP-ID="a",NAME="Español",URI="es.m3u8"', null],
  ['GROUP-ID="b",NAME="Español"', null],
])("the sound inside a video is called as %s says", (rendition, expected) => {
  const manifest = `#EXTM3U\n#EXT-X-MEDIA:TYPE=AUDIO,${rendition}\n#EXT-X-STREAM-INF:AUDIO="a"\nv.m3u8`;
  const analysis = analyzeHls(about, manifest);
  expect(namesOfSoundInside(analysis, analysis.videoTracks[0]!)).toEqual(expected);
});

// Names are cut at 100 characters and at 200 bytes. The sign 電 takes 3 bytes in UTF-8, so 66 of
// them make 198 and one more would make 201. A title with nothing usable left becomes "Video".
test.each([
  [" a/b:  c\n", "a b c"],
  ["?*", "Video"],
  ["x".repeat(150), "x".repeat(100)],
  ["電".repeat(150), "電".repeat(66)],
])("%j is saved as %s", (title, name) => {
  expect(sanitizeFileName(title)).toBe(name);
});

test("a film whose title is the name of a file gets one extension", () => {
  // The ending is taken off the title before the extension is added; otherwise the file would be
  // called "El viaje.mp4.mp4".
  const analysis = progressiveAnalysis({ ...about, title: "El viaje.mp4" }, null);
  expect(buildProgressivePlan(request(analysis)).outputFileName).toBe("El viaje.mp4");
});

// The ending of the path comes first, in lower case. "php" and "tmp" are passed over and "longer"
// exceeds five characters, so the content type decides there, and the fallback when there is no
// type.
test.each([
  ["https://a.b/c.MKV?d.ts", null, "mkv"],
  ["https://a.b/c.php", "audio/mpeg", "mp3"],
  ["https://a.b/c.longer", "video/mpeg", "mp4"],
  ["https://a.b/c.tmp", null, "x"],
])("%s (%s) ends in .%s", (address, type, extension) => {
  expect(mediaFileExtension(address, type, "x")).toBe(extension);
});

test("a choice is found again by its labels in a later analysis", () => {
  const track = (id: string, label: string) => createTrack({ id, kind: "audio", label, url: "" });
  const tracks = [track("1", "a"), track("2", "b"), track("3", "b")];
  const chosen = (ids: string[], labels: string[]) => selectTracks(tracks, new Set(ids), labels).map(({ id }) => id);
  // Track 3 is found by its id and track 1 by its label. The label "b" is already met by track 3,
  // so it does not bring in track 2 as well. A label that fits nothing gives an empty list.
  expect([chosen(["3", "x"], ["b", "b", "a"]), chosen([], ["c"])]).toEqual([["3", "1"], []]);
  const video = (id: string, label: string) => selectVideoTrack(tracks, id, label).id;
  // In turn: the id wins over a label that names another track, the label serves when the id is
  // gone, and the first track is taken when neither fits.
  expect([video("3", "a"), video("x", "b"), video("x", "y")]).toEqual(["3", "2", "1"]);
  expect(() => selectVideoTrack([], "", "")).toThrow("No hay una pista de video seleccionable.");
  const selection = selectionFromJson(everything);
  expect(selectionFromJson(JSON.parse(JSON.stringify(selectionToJson(selection))))).toEqual(selection);
});

test("an analysis is stored as it is, and read with what is missing", () => {
  const analysis = dash(period(pictures, sound));
  expect(mediaAnalysisFromJson(JSON.parse(JSON.stringify(analysis)))).toEqual(analysis);
  // Fields missing from a stored track are filled in, whereas the unknown kind below is an error
  // that names its field.
  expect(mediaAnalysisFromJson({ videoTracks: [{}] }).videoTracks).toMatchObject([{ kind: "video", id: "" }]);
  expect(() => mediaAnalysisFromJson({ kind: "other" })).toThrow('"kind"');
});

test("a size that was estimated from an impossible rate is corrected", () => {
  // A rate a thousand times too high; the corrected one is 8,000,000 bits per second.
  const video = createTrack({ id: "v", kind: "video", label: "", url: "", bandwidth: 8_000_000_000 });
  const analysis = {
    ...progressiveAnalysis(about, null),
    kind: "hls",
    videoTracks: [video],
    durationSeconds: 10,
  } as const;
  const plan = { ...buildProgressivePlan(request(analysis)), expectedBytes: 7 };
  const selection = selectionFromJson({});
  // Gives the film an estimate that can be scaled: 5000 bytes at the declared rate become 5 at the
  // corrected one.
  const estimated = { ...plan, resources: [{ ...plan.resources[0]!, estimatedBytes: 5000 }] };
  expect(correctedHlsExpectedBytes(estimated, analysis, selection)).toBe(5);
  // This plan has no estimate to scale, so 10 seconds at 8,000,000 bits per second give 10,000,000
  // bytes.
  expect(correctedHlsExpectedBytes(plan, analysis, selection)).toBe(10_000_000);
  // An exact size is returned as it is, however odd the declared rate.
  expect(correctedHlsExpectedBytes({ ...plan, expectedBytesExact: true }, analysis, selection)).toBe(7);
});
