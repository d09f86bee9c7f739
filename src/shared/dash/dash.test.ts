/*
 * Checks how DASH manifests are recognised, read and turned into segment addresses. Short
 * manifests go through readDash, whose representations dashSegments expands, while dashStart and
 * withPlainNames work on the raw text. The tests share only the manifest address, so their order
 * doesn't matter.
 */
import { expect, test } from "vitest";
import { dashSegments } from "./dash_segments.ts";
import { dashStart } from "./dash_start.ts";
import { withPlainNames } from "./plain_names.ts";
import { parseIsoDuration, readDash } from "./read_dash.ts";

const address = "https://a.b/c/film.mpd";

test("a manifest tells everything, whatever prefix its names have", () => {
  const text = `<d:MPD xmlns:d="urn:x" type="static"><d:BaseURL>/m/</d:BaseURL>
    <d:Period duration="PT4S"/>
    <d:Period start="PT10S" duration="PT20S">
      <d:SegmentTemplate timescale="10" media="$RepresentationID$/$Time$"/>
      <d:AdaptationSet lang="es" mimeType="text/vtt"><d:Label> Español </d:Label>
        <d:Role value="forced-subtitle"/><d:ContentProtection schemeIdUri="urn:y"/>
        <d:SegmentTemplate presentationTimeOffset="50"><d:SegmentTimeline><d:S t="50" d="80" r="-1"/></d:SegmentTimeline></d:SegmentTemplate>
        <d:Representation id="t" bandwidth="x"/>
      </d:AdaptationSet>
    </d:Period></d:MPD>`;
  const { periods, ...film } = readDash(text, address);
  // The film ends where its last period does: a start of 10 s plus 20 s.
  expect([film, periods.map(({ durationSeconds }) => durationSeconds)]).toEqual([
    { isLive: false, durationSeconds: 30 },
    [4, 20],
  ]);
  const [set] = periods[1]!.sets;
  // A bandwidth that is no number becomes null, and the type comes from the set around the
  // representation.
  expect(set).toMatchObject({
    kind: "text",
    name: "Español",
    language: "es",
    roles: ["forced-subtitle"],
    isForced: true,
    isProtected: true,
    representations: [{ id: "t", bandwidth: null, isReadable: false, mimeType: "text/vtt" }],
  });
  const segments = [...dashSegments(set!.representations[0]!)];
  // The clock comes from the period's template, the offset from the set's. With r="-1" the run
  // fills the period, from tick 50 to 20 * 10 + 50 = 250; less a tenth of a second, that takes
  // ceil(199 / 80) = 3 segments.
  expect(segments.map(({ url, startSeconds, durationSeconds }) => [url, startSeconds, durationSeconds])).toEqual([
    ["https://a.b/m/t/50", 0, 8],
    ["https://a.b/m/t/130", 8, 8],
    ["https://a.b/m/t/210", 16, 8],
  ]);
});

test.each([
  ["a time line", '<SegmentTemplate media="$Time$"><SegmentTimeline><S d="1" r="999999999999"/></SegmentTimeline>'],
  ["a duration", '<SegmentTemplate media="$Number$" duration="1" timescale="999999999"/>'],
])("%s that promises billions of segments costs nothing", (_, template) => {
  const text = `<MPD mediaPresentationDuration="PT9H"><Period><AdaptationSet>${template}`;
  // Taking two values ends the generator; spreading it would walk the whole run.
  const [first, second] = dashSegments(readDash(text, address).periods[0]!.sets[0]!.representations[0]!);
  expect([first, second]).toMatchObject([{ startSeconds: 0 }, { startSeconds: expect.any(Number) }]);
});

// A beginning may break off inside a tag, as the first text does.
test.each([
  ['\uFEFF<?xml version="1.0"?>\n<!-- a -- b --> <x:MPD a=">" type="dynamic" b', { isLive: true }],
  ["<MPD>", { isLive: false }],
  [`${"<!---->".repeat(100_000)}<html>`, null],
  ["<!doctype html><MPD>", null],
  ["#EXTM3U <MPD>", null],
])("%.60s shows what it is", (text, expected) => {
  expect(dashStart(text)).toEqual(expected);
});

// Only the root's prefix goes. In the second text one closing tag ends two elements, yet is cut
// once.
test.each([
  [
    '<?xml version="1.0"?><!-- <d:a> --><d:MPD xmlns:d="urn:x" xmlns:e="urn:y"><d:A b="d:"><e:C/></d:A></d:MPD>',
    '<?xml version="1.0"?><!-- <d:a> --><MPD xmlns="urn:x" xmlns:e="urn:y"><A b="d:"><e:C/></A></MPD>',
  ],
  ["<d:MPD><d:A></d:MPD>", "<MPD><A></MPD>"],
  ["<MPD><d:A/></MPD>", "<MPD><d:A/></MPD>"],
  ["#EXTM3U", "#EXTM3U"],
])("%s gets plain names", (text, expected) => {
  expect(withPlainNames(text)).toBe(expected);
});

// Years and months have no fixed length in seconds, so they give null unless they are zero.
test.each([
  ["PT1H2M3.5S", 3723.5],
  ["P1D", 86_400],
  ["P0Y0M0DT0H0M40.000S", 40],
  ["P1Y", null],
  ["P0Y1M", null],
  [undefined, null],
])("%s lasts %s s", (text, seconds) => {
  expect(parseIsoDuration(text)).toBe(seconds);
});
