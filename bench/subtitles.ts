/*
 * Measures what long subtitles cost in two ways: parsing them against JSON.parse on about as much
 * text, and the frames that a film loses with them against without. subtitleOf writes the text for
 * both, and the length of a cue sets how fast the lines change. The drawing is measured in a
 * browser page, which keeps its Reading object as a global between the calls.
 */
import { parseSubtitles } from "../src/shared/subtitles/parse_subtitles.ts";
import { formatSrtTimestamp } from "../src/shared/subtitles/write_srt.ts";
import { buildPageScript } from "../tests/page_script.ts";
import { withApplication } from "./application.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes, median } from "./median.ts";

declare const subtitlePage: typeof import("../tests/pages/subtitle_page.tsx");
declare global {
  var reading: InstanceType<typeof subtitlePage.Reading>;
}

const pairs = 15;
const secondsEach = 3;

const lines = ["<i>¿Quién ha dejado abierta la puerta del faro?</i>", "Nadie sube allí desde el último invierno."];

/** A subtitle of 20,000 lines, read and drawn. */
export async function run(): Promise<Measurement[]> {
  return [await measureReading(), await measureDrawing()];
}

/** Two lines at once, each time for this long. */
function subtitleOf(cueMs: number): string {
  return Array.from({ length: 10_000 }, (_, cue) => {
    // Each cue leaves a tenth of its time empty: with 4000 ms, the cue at index 1 runs from 4000
    // to 7600 and the next starts at 8000.
    const [start, end] = [cue * cueMs, cue * cueMs + cueMs * 0.9].map(formatSrtTimestamp);
    return `${cue + 1}\n${start} --> ${end}\n${lines.join("\n")}\n`;
  }).join("\n");
}

async function measureReading(): Promise<Measurement> {
  const srt = subtitleOf(4000);
  // The same cues again and again, until there is as much text
  const cues = parseSubtitles(srt);
  const { length } = JSON.stringify(cues);
  // Scales the number of cues by the lengths of the two texts. If the 10,000 cues took 1.5 million
  // characters as JSON and the SRT had 1.2 million, 8,000 cues would be written; a longer SRT
  // starts again from the first cue.
  const json = JSON.stringify(
    Array.from({ length: (cues.length * srt.length) / length }, (_, at) => cues[at % 10_000]),
  );
  const [ours, yardstick] = await compareTimes(
    25,
    () => parseSubtitles(srt),
    () => JSON.parse(json),
  );
  return {
    name: "reading subtitles against JSON",
    ratio: ours / yardstick,
    limit: 3,
    detail: `${ours.toFixed(1)} ms and ${yardstick.toFixed(1)} ms for ${(srt.length / 1e6).toFixed(1)} million characters`,
  };
}

/** The lines change four times a second, more often than anybody speaks. */
async function measureDrawing(): Promise<Measurement> {
  const lost = { without: [] as number[], with: [] as number[] };
  await withApplication({}, async (browser, address, sampleOrigin) => {
    const page = await browser.newPage();
    await page.goto(address);
    await page.evaluate(await buildPageScript("subtitle_page.tsx", "subtitlePage"));
    await page.evaluate(() => subtitlePage.connect());
    // A browser plays nothing aloud before the page was touched
    await page.mouse.click(2, 2);
    const film = `${sampleOrigin}/media/films/viaje.mp4`;
    await page.evaluate(
      async ([url, srt]) => {
        globalThis.reading = new subtitlePage.Reading(url);
        await reading.begun();
        await reading.pick("film.srt", srt);
      },
      [film, subtitleOf(250)] as const,
    );
    for (let pair = 0; pair < pairs; pair++) {
      // The two kinds take turns, so a machine that grows slower during the run affects both.
      for (const kind of ["without", "with"] as const) {
        const frames = ([isShown, seconds]: readonly [boolean, number]) => reading.lostFrames(isShown, seconds);
        lost[kind].push(await page.evaluate(frames, [kind === "with", secondsEach] as const));
      }
    }
  });
  const [bare, drawn] = [median(lost.without), median(lost.with)];
  return {
    name: "frames lost with subtitles against without",
    // One more on both sides, as there may be none
    ratio: (drawn + 1) / (bare + 1),
    limit: 1,
    detail: `${drawn} and ${bare} in ${secondsEach} s`,
  };
}
