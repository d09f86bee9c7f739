/*
 * Checks DASH reading from manifest text to tracks, and from a track to the segments to fetch.
 * Small helpers build manifests as strings, mostly one Period of 10 seconds, and the tables vary
 * what stands inside. Analysis runs first, because its tracks carry the ids by which
 * dashTrackSegments finds the set and the representation again. Refusals are matched by their
 * Spanish text.
 */
import { beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../../../platform/index.ts";
import type { MediaTrack } from "../media_analysis.ts";
import { analyzeDashManifest } from "./dash_analysis.ts";
import { readDashManifest } from "./dash_manifest.ts";
import { dashTrackSegments } from "./dash_track_segments.ts";

// The texts depend on the device's language, and the expected messages below are in Spanish, so
// the locale has to be set before any test runs.
beforeAll(() => setPlatform({ device: { locale: "es" } } as Platform));

const source = "https://a.b/c/film.mpd";
const about = { source, title: "Film", headers: {}, mimeType: null, externalSubtitles: [] };
/**
 * Passing attributes replaces the duration as well, so a caller that still needs it must repeat
 * it.
 */
const mpd = (inside: string, attributes = 'mediaPresentationDuration="PT10S"') =>
  `<?xml version="1.0"?><MPD xmlns="urn:x" xmlns:cenc="urn:y" ${attributes}><Period>${inside}</Period></MPD>`;
const video = (inside: string) => `<AdaptationSet mimeType="video/mp4">${inside}</AdaptationSet>`;
const quality = (id: string, height: number, bandwidth: number) =>
  `<Representation id="${id}" height="${height}" bandwidth="${bandwidth}"/>`;

test("a manifest offers its qualities, the best first, with sounds and subtitles", () => {
  const { videoTracks, audioTracks, subtitleTracks, ...rest } = analyzeDashManifest(
    about,
    mpd(
      video(quality("a", 1080, 5_000_000) + quality("b", 720, 2_500_000) + quality("c", 1080, 8_000_000)) +
        '<AdaptationSet contentType="audio"><Representation id="a1"/></AdaptationSet>' +
        '<AdaptationSet mimeType="image/jpeg"><Representation id="t"/></AdaptationSet>' +
        '<x:AdaptationSet mimeType="application/mp4" codecs="wvtt" lang="es"><Label>Español</Label></x:AdaptationSet>',
    ),
  );
  // The ids keep the place in the manifest while the list is sorted: the third representation,
  // 1080p at 8 Mb/s, comes first as 0-2. Height decides before bandwidth, so 720p is last.
  expect(videoTracks.map(({ id, label }) => [id, label])).toEqual([
    ["dash-video-0-2", "1080p · 8.0 Mb/s"],
    ["dash-video-0-0", "1080p · 5.0 Mb/s"],
    ["dash-video-0-1", "720p · 2.5 Mb/s"],
  ]);
  expect(audioTracks).toMatchObject([{ id: "dash-audio-1-0", label: "Audio a1" }]);
  // The image set gives no track yet still takes place 2, which is why the subtitles are in set 3.
  expect(subtitleTracks).toMatchObject([{ id: "dash-text-3-0", label: "Español", language: "es", kind: "subtitle" }]);
  expect(rest).toMatchObject({ kind: "dash", durationSeconds: 10, protected: false });
});

// A marker with a blank scheme doesn't count; a named scheme or a default key id does.
test.each([
  ['<ContentProtection schemeIdUri=" "/>', false],
  ['<ContentProtection schemeIdUri="urn:z"/>', true],
  ['<ContentProtection cenc:default_KID="1"/>', true],
])("%s means protected: %s", (marker, expected) => {
  expect(analyzeDashManifest(about, mpd(video(marker + quality("a", 1, 1)))).protected).toBe(expected);
});

// The first three fail as manifests. The last is a manifest without sets, so it meets the other
// half of the pattern, the missing video track.
test.each(["#EXTM3U", "<html/>", '<!DOCTYPE MPD [<!ENTITY a "b">]><MPD/>', mpd("")])("%s is refused", (text) => {
  expect(() => analyzeDashManifest(about, text)).toThrow(/no (es un manifiesto|contiene una pista)/);
});

const template = (attributes: string, inside = "") => `<SegmentTemplate ${attributes}>${inside}</SegmentTemplate>`;
/**
 * The media name is only the time, so the expected addresses are the times at which the segments
 * begin.
 */
const timeline = (inside: string, attributes = "") =>
  template(`media="$Time$" ${attributes}`, `<SegmentTimeline>${inside}</SegmentTimeline>`);
const range = (url: string, rangeStart: number, rangeLength: number) => ({ url, rangeStart, rangeLength });
// The film lasts 10 seconds. Segments of 4 from number 7 need three: 7, 8 and 9. Two of 4.99 leave
// 0.02 seconds, too little for a third. In the time lines, r="2" means two more after the first,
// and r="-1" repeats until the next run's time or the end. With an offset of 100 the end lies at
// 110, so 100 and 105 fill it. A SegmentURL with neither address nor range adds nothing.
test.each<[string, string, unknown[]]>([
  [
    "a template with numbers",
    template(
      'initialization="$RepresentationID$/i" media="$RepresentationID$/$Number%05d$-$Bandwidth$$$" startNumber="7" duration="4"',
    ),
    ["v/i", "v/00007-9$", "v/00008-9$", "v/00009-9$"],
  ],
  [
    "a template that ends a moment before the film",
    template('media="$Number$" duration="4990" timescale="1000"'),
    ["1", "2"],
  ],
  ["a time line that goes on", timeline('<S t="0" d="2" r="2"/><S d="3"/><S d="0"/>'), ["0", "2", "4", "6"]],
  ["a time line that fills up", timeline('<S t="0" d="4" r="-1"/>'), ["0", "4", "8"]],
  ["a time line until the next time", timeline('<S t="0" d="2" r="-1"/><S t="4" d="9"/>'), ["0", "2", "4"]],
  [
    "a time line that begins late",
    timeline('<S t="100" d="5" r="-1"/>', 'presentationTimeOffset="100"'),
    ["100", "105"],
  ],
  [
    "a list with ranges",
    '<SegmentList><Initialization range="0-9"/><SegmentURL mediaRange="10-29"/><SegmentURL media="b"/><SegmentURL/></SegmentList>',
    [range(source, 0, 10), range(source, 10, 20), "b"],
  ],
  ["one file", "<BaseURL>v.mp4</BaseURL>", ["v.mp4"]],
])("%s gives the segments", (_, inside, expected) => {
  // The id and bandwidth are what the first row's template is filled with.
  const text = mpd(video(`<Representation id="v" bandwidth="9">${inside}</Representation>`));
  const analysis = analyzeDashManifest(about, text);
  // Turns a short path into a whole file at its full address; range objects pass as they are.
  const whole = (path: unknown) =>
    typeof path === "string" ? { url: new URL(path, source).href, rangeStart: null, rangeLength: null } : path;
  const segments = dashTrackSegments(readDashManifest(text, source), analysis.videoTracks[0]!);
  expect(segments).toEqual(expected.map(whole));
});

// Each row gives the inside of a Representation, changes to the analysed track, and part of the
// message. The last two rows change only the track: one id points to set 3 where there is only set
// 0, the other has no readable place and no address.
test.each([
  ["an index inside a file without a name", "", {}, "SegmentBase"],
  ["a template without media", template('duration="2"'), {}, "no declara media"],
  ["a template without any length", template('media="a"'), {}, "SegmentTimeline ni duración"],
  [
    "an address on this machine",
    `<BaseURL>x</BaseURL>${template('media="file:///etc/passwd" duration="9"')}`,
    {},
    "no es web",
  ],
  ["a set that is gone", "", { id: "dash-video-3-0", label: "720p" }, "La pista 720p ya no existe."],
  ["another kind of track", "", { id: "x", label: "X", url: "" }, "No se pudo localizar X"],
])("%s is refused", (_, inside, track: Partial<MediaTrack>, message) => {
  const text = mpd(video(`<Representation>${inside}</Representation>`));
  const analysis = analyzeDashManifest(about, text);
  const wanted = { ...analysis.videoTracks[0]!, ...track };
  expect(() => dashTrackSegments(readDashManifest(text, source), wanted)).toThrow(message);
});

// Each level resolves against the one around it: "/m/" replaces the path of the source, "p/" goes
// below it, and "r.mp4" names the file.
test("base addresses add up", () => {
  const inside =
    '<BaseURL>p/</BaseURL><AdaptationSet contentType="video"><Representation><BaseURL>r.mp4</BaseURL></Representation></AdaptationSet>';
  const text = `<MPD><BaseURL>/m/</BaseURL><Period>${inside}</Period></MPD>`;
  expect(analyzeDashManifest(about, text).videoTracks[0]!.url).toBe("https://a.b/m/p/r.mp4");
});
