/*
 * Builds an HLS playlist and a DASH manifest of about two million characters each, and compares
 * the time to read them with that of `JSON.parse` on a text of about the same length. All texts
 * are made before the clock runs, so only the reading counts.
 */
import { dashSegments } from "../src/shared/dash/dash_segments.ts";
import { readDash } from "../src/shared/dash/read_dash.ts";
import { readHls } from "../src/shared/hls/read_hls.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

const length = 2_000_000;
const address = "https://site.example/film/manifest";

/** Long manifests with all that they name, against JSON of their length. */
export async function run(): Promise<Measurement[]> {
  const [hls, dash] = [hlsText(), dashText()];
  return [
    await measure("HLS", hls, 10, () => readHls(hls, address)),
    await measure("DASH", dash, 25, () => segmentsOfDash(dash)),
  ];
}

function hlsText(): string {
  // Starting at 10,000 keeps five digits in every name, and the duration always has five decimals.
  // So each segment takes 33 characters, and the division below gives 60,606 of them; `Array.from`
  // drops the fraction.
  const segment = (number: number) => `#EXTINF:${(4 + (number % 7) / 100).toFixed(5)},\nvideo/${number + 10_000}.m4s\n`;
  const segments = Array.from({ length: length / segment(0).length }, (_, number) => segment(number));
  return `#EXTM3U\n#EXT-X-TARGETDURATION:5\n${segments.join("")}#EXT-X-ENDLIST\n`;
}

/** Two tracks, each with a time line of segments of different lengths. */
function dashText(): string {
  const entry = (number: number) => `<S t="${number * 180_000}" d="${180_000 + (number % 7)}" r="0"/>\n`;
  // Half the length, because both tracks repeat the same line. Entry 10,000 stands for the usual
  // size: 37 characters, which gives 27,028 entries.
  const count = Math.ceil(length / 2 / entry(10_000).length);
  const line = Array.from({ length: count }, (_, number) => entry(number)).join("");
  const template = `<SegmentTemplate timescale="90000" media="$RepresentationID$/$Time$.m4s"><SegmentTimeline>${line}</SegmentTimeline></SegmentTemplate>`;
  const set = (type: string) =>
    `<AdaptationSet contentType="${type}" lang="es">${template}<Representation id="${type}" bandwidth="800000"/></AdaptationSet>`;
  // At 90,000 ticks a second each segment lasts about two seconds, so the line covers some 15
  // hours and ends within the 20 stated here.
  return `<MPD type="static" mediaPresentationDuration="PT20H"><Period>${set("video")}${set("audio")}</Period></MPD>`;
}

function segmentsOfDash(text: string) {
  const representations = readDash(text, address).periods.flatMap(({ sets }) =>
    sets.flatMap((set) => set.representations),
  );
  // Spreading walks through `dashSegments` to the end, so the time includes producing every
  // segment, not only parsing the text.
  return representations.flatMap((representation) => [...dashSegments(representation)]);
}

async function measure(format: string, text: string, limit: number, read: () => unknown): Promise<Measurement> {
  const one = '{"t":123480000,"d":180003,"r":0}';
  // The added one is the comma from `join`: 33 characters for each entry, so about 60,600 entries
  // for two million characters.
  const json = `[${Array.from({ length: text.length / (one.length + 1) }, () => one).join()}]`;
  const [ours, yardstick] = await compareTimes(15, read, () => JSON.parse(json));
  return {
    name: `reading ${format} manifests against JSON`,
    ratio: ours / yardstick,
    limit,
    detail: `${ours.toFixed(1)} ms and ${yardstick.toFixed(1)} ms for ${(text.length / 1e6).toFixed(1)} million characters`,
  };
}
