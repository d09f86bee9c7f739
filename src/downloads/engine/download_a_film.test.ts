/*
 * Takes films the whole way from an address to a saved file. `analyze` turns an address on the
 * test's own server into a MediaAnalysis; `download` plans it with all its tracks selected, hands
 * the plan to the bridge and gathers the outcome, the progress and the file names. The two media
 * files are made once, since they don't change, while platform and server are opened anew before
 * each test, so that no page, file or count of requests is carried over.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { box, textInMp4 } from "../../../host/core/downloads/testing/text_in_mp4.ts";
import { describeMedia } from "../../../host/media/converter/describe_tracks.ts";
import { MediaInput } from "../../../host/media/converter/media_input.ts";
import { makeTestMedia } from "../../../host/media/testing/test_media.ts";
import { platform } from "../../platform/index.ts";
import { setLogSink } from "../../shared/log.ts";
import type { MediaAnalysis } from "./analysis/media_analysis.ts";
import { selectionFromJson } from "./analysis/media_selection.ts";
import { type AnalysedSource, MediaSourceAnalyzer, type SourceGate } from "./analysis/media_source_analyzer.ts";
import { SharedMediaManifestCache } from "./analysis/shared_manifest_cache.ts";
import {
  NativeMediaDownloadBridge,
  type NativeMediaDownloadFailure,
  type NativeMediaDownloadProgress,
} from "./native_download_bridge.ts";
import { lengthOfFilm } from "./options/film_length.ts";
import { MediaDownloadPlanner } from "./plan/media_download_planner.ts";
import { openDownloadPlatform, servePages } from "./testing/download_world.ts";

let folder: string;
let film: Buffer;
let piece: Buffer;
let device: Awaited<ReturnType<typeof openDownloadPlatform>>;
let service: Awaited<ReturnType<typeof servePages>>;
let pages: typeof service.pages;
const bridge = new NativeMediaDownloadBridge();

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-film-"));
  const media = { seconds: 2, video: { codec: "libx264" }, audio: [{ codec: "aac", language: "spa" }] } as const;
  // `as const` makes the list of sounds readonly; the spread hands over a mutable copy.
  const make = async (name: string) =>
    readFile(await makeTestMedia({ ...media, audio: [...media.audio], path: join(folder, name) }));
  film = await make("film.mp4");
  piece = await make("film.ts");
});
// Takes the data folders of the single tests along, as they are made inside this one.
afterAll(() => rm(folder, { recursive: true }));

beforeEach(async () => {
  setLogSink(null);
  device = await openDownloadPlatform(await mkdtemp(join(folder, "data-")));
  service = await servePages();
  pages = service.pages;
});
afterEach(async () => {
  await service.close();
  await device.close();
});

/**
 * Each call gets an empty cache, so a second analysis of the same address has to ask the server
 * again. `more` is spread last and can replace even the address.
 */
const analyze = (path: string, more: Partial<AnalysedSource> = {}, gate: SourceGate | null = null) =>
  new MediaSourceAnalyzer({ cache: new SharedMediaManifestCache(), gate }).analyzeSource({
    url: service.url + path,
    subtitles: [],
    videoFormat: null,
    headers: {},
    skipSsl: false,
    title: "Film",
    ...more,
  });

/**
 * Worked out at each call, because the support folder belongs to the platform opened for the
 * current test. The last part is the plan's task id.
 */
const workFolder = () => `${platform().directories.support}/lumora_web_downloads/one`;
/**
 * Resolves even when the bridge fails or is cancelled, with the failure's text in `end`. An error
 * while the plan is built still rejects, which the tests of refused streams rely on.
 */
async function download(analysis: MediaAnalysis, cancelAt?: string) {
  const { audioTracks, subtitleTracks } = analysis;
  const ids = (tracks: MediaAnalysis["audioTracks"]) => tracks.map(({ id }) => id);
  const selection = selectionFromJson({ audioIds: ids(audioTracks), subtitleIds: ids(subtitleTracks) });
  const plan = await new MediaDownloadPlanner().buildDownloadPlan({
    taskId: "one",
    analysis,
    selection,
    workFolder: workFolder(),
    skipSsl: false,
  });
  const progress: NativeMediaDownloadProgress[] = [];
  const end = await bridge
    .startNativeDownload(plan, (next) => {
      progress.push(next);
      // Cancels from inside the progress callback, so the download is sure to have reached that
      // status and to be still under way.
      if (next.status === cancelAt) bridge.cancelNativeDownload("one");
    })
    .then(
      () => "completed",
      (failure: NativeMediaDownloadFailure) => `${failure.cancelled ? "cancelled: " : ""}${failure.message}`,
    );
  return { end, progress, files: (await platform().files.list(workFolder())).map(({ name }) => name) };
}

/**
 * The only quality names group "a", so "Voz" belongs to it and "Otra" doesn't. The first case
 * below sets no page for missing.m3u8 and must complete all the same. `?voice` gives the sound an
 * address that differs from the video's, though both are answered by the page under /film.m3u8.
 */
const master = `#EXTM3U
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Voz",URI="film.m3u8?voice"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="b",NAME="Otra",URI="missing.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,NAME="Español",URI="es.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=800000,RESOLUTION=320x180,AUDIO="a"
film.m3u8`;
/**
 * The end tag makes it a finished list of two seconds; the live lists further down are those
 * without it.
 */
const playlist = (file: string) => `#EXTM3U\n#EXTINF:2,\n${file}\n#EXT-X-ENDLIST`;
const dash = `<MPD mediaPresentationDuration="PT2S"><Period>
<AdaptationSet contentType="video"><Representation><BaseURL>film.mp4</BaseURL></Representation></AdaptationSet>
<AdaptationSet contentType="audio"><Representation><BaseURL>film.mp4?a</BaseURL></Representation></AdaptationSet>
</Period></MPD>`;

// Pages are set by a function in each row, because `pages` is only assigned in beforeEach, long
// after this table is built. In the first row 10,000 remarks of 9 characters put 90,000 characters
// between the first line and the first useful tag.
test.each<[string, string, MediaAnalysis["kind"], () => void]>([
  [
    "a playlist under a name that tells nothing",
    "/watch",
    "hls",
    () => {
      // Longer than the part that is looked at first
      pages.set("/watch", master.replace("\n", `\n${"# remark\n".repeat(10_000)}`));
      pages.set("/film.m3u8", playlist("film.ts"));
      pages.set("/es.m3u8", playlist("es.vtt"));
      pages.set("/es.vtt", "WEBVTT\n\n00:00.000 --> 00:01.000\nHola\n");
      pages.set("/film.ts", piece);
    },
  ],
  ["a DASH manifest", "/film.mpd", "dash", () => pages.set("/film.mpd", dash).set("/film.mp4", film)],
  ["a file", "/film.mp4", "progressive", () => pages.set("/film.mp4", film)],
  ["a file without a name", "/film", "progressive", () => pages.set("/film", film)],
])("%s is analysed, planned and downloaded", async (_, path, kind, prepare) => {
  prepare();
  const analysis = await analyze(path);
  expect(analysis).toMatchObject({ kind, title: "Film" });
  const { files, end, progress } = await download(analysis);
  expect(end).toBe("completed");
  // The last report has to count everything as done. The check for more than 0 keeps a report of 0
  // out of 0 from passing.
  const { completedResources, totalResources } = progress.at(-1)!;
  expect([completedResources > 0, completedResources]).toEqual([true, totalResources]);
  expect(files).toContain("Film.mp4");
});

test("the sound inside a film is saved beside another one, and subtitles in MP4 go into it", async () => {
  // One WebVTT cue as MP4 stores it: the text in a payl box within a vttc box.
  const text = box("vttc", box("payl", Buffer.from("Hola")));
  pages.set("/es.mp4", await textInMp4(join(folder, "es.mp4"), "wvtt", [text]));
  pages.set("/es.m3u8", playlist("es.mp4")).set("/film.m3u8", playlist("film.mp4")).set("/film.mp4", film);
  // Without an address "Voz" stands for the sound inside the film itself. "Otra" moves into group
  // "a" and its list becomes film.m3u8, so the quality now has one sound of its own and one beside
  // it.
  pages.set(
    "/list.m3u8",
    master.replace(',URI="film.m3u8?voice"', "").replace('"b"', '"a"').replace("missing", "film"),
  );
  const analysis = await analyze("/list.m3u8");
  expect((await download(analysis)).end).toBe("completed");
  // Reads the saved file back, since a completed download alone doesn't tell which tracks are in
  // it.
  const input = await MediaInput.openFile(`${workFolder()}/Film.mp4`);
  const { audio, subtitles } = describeMedia(input);
  // Closed before the comparison, so that a failing one doesn't leave the file open.
  await input.close();
  expect([audio, subtitles].map((tracks) => tracks.map(({ label }) => label))).toEqual([["Voz", "Otra"], ["Español"]]);
});

test("a page in place of a film is never saved as one", async () => {
  pages.set("/film", "<!doctype html><title>Log in</title>");
  // The analysis lets the page pass, as the address has no telling name; the refusal comes from
  // the download and so arrives in `end`. Other files may stay in the folder, but none that ends
  // in .mp4.
  const { files, end } = await download(await analyze("/film"));
  expect(end).toBe("El servidor no entregó un video.");
  expect(files.filter((file) => file.endsWith(".mp4"))).toEqual([]);
});

test("a download that is cancelled says so", async () => {
  pages.set("/film.mp4", film);
  // The message is the general one for a failure. Only the `cancelled` flag, shown here as the
  // prefix, tells the two apart.
  expect((await download(await analyze("/film.mp4"), "sizing")).end).toBe("cancelled: La descarga nativa falló.");
});

// toThrow looks for the text within the message, so a part of it is enough.
test.each([
  ["a live stream", "#EXTM3U\n#EXTINF:2,\na.ts", "emisión en directo"],
  ["an encrypted stream", '#EXTM3U\n#EXT-X-KEY:METHOD=AES-128,URI="k"\na.ts', "segmentos cifrados"],
  ["a stream whose quality is encrypted", "#EXTM3U\n#EXT-X-STREAM-INF:A=1\nkey.m3u8", "usa cifrado"],
  [
    "a stream whose quality is a page",
    "#EXTM3U\n#EXT-X-STREAM-INF:A=1\npage",
    "Calidad 1 no devolvió una lista HLS válida.",
  ],
])("%s is refused before anything is downloaded", async (_, text, message) => {
  pages.set("/list.m3u8", text);
  pages.set("/key.m3u8", '#EXTM3U\n#EXT-X-KEY:METHOD=AES-128,URI="k"\na.ts');
  pages.set("/page", "<html>");
  // Analysis and planning form one promise, and either may refuse. A failure of the bridge could
  // not satisfy this, because `download` would resolve with it.
  await expect(analyze("/list.m3u8").then((analysis) => download(analysis))).rejects.toThrow(message);
});

test.each([
  ["itself", "#EXTINF:2,\na.ts"],
  ["of a quality", "#EXT-X-STREAM-INF:A=1\nlive.m3u8"],
])("a live playlist %s is refused while the user still chooses", async (_, text) => {
  pages.set("/list.m3u8", `#EXTM3U\n${text}`).set("/live.m3u8", "#EXTM3U\n#EXTINF:2,\na.ts");
  // The analysis has to succeed, or there would be no qualities to choose from; it is the question
  // about the length that finds the stream to be live.
  const analysis = await analyze("/list.m3u8");
  await expect(lengthOfFilm(analysis, analysis.videoTracks[0]!)).rejects.toThrow("emisión en directo");
});

test("a source that can't be had says why", async () => {
  // No page was set under this address.
  await expect(analyze("/nothing.m3u8")).rejects.toThrow("El video ya no está en el servidor.");
  // A page can also be a function that answers the request itself: here with a status, below by
  // cutting the connection without an answer.
  pages.set("/film.m3u8", (_, response) => response.writeHead(403).end());
  await expect(analyze("/film.m3u8")).rejects.toThrow("El servidor rechazó la descarga.");
  pages.set("/film.m3u8", (request) => request.destroy());
  await expect(analyze("/film.m3u8")).rejects.toThrow("No se puede conectar con el servidor.");
});

test("only addresses of the web are analysed, and none that the gate refuses", async () => {
  await expect(analyze("", { url: "ftp://a.b/film.mp4" })).rejects.toThrow("necesita una URL HTTP o HTTPS");
  // A failed preflight stops the analysis even without a reason of its own.
  const refuse = { runPreflight: async () => ({ state: "failed", reason: null, manifest: null }) as const };
  await expect(analyze("/film.m3u8", {}, refuse)).rejects.toThrow("no está disponible");
  // A verified preflight that brings a manifest replaces the request. The source becomes the
  // manifest's address instead of the one asked for, and the 2 seconds come from its single
  // #EXTINF.
  const manifest = { text: playlist("a.ts"), url: "https://a.b/c.m3u8", contentType: null };
  const answer = { runPreflight: async () => ({ state: "verified", reason: null, manifest }) as const };
  expect(await analyze("/film.m3u8", {}, answer)).toMatchObject({ source: manifest.url, durationSeconds: 2 });
  // Holds for all three analyses above: neither the refusals nor the gate's own manifest led to a
  // request.
  expect(service.asked).toEqual([]);
});
