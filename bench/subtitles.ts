import { parseSubtitles } from "../src/shared/subtitles/parse_subtitles.ts";
import { formatSrtTimestamp } from "../src/shared/subtitles/write_srt.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

const lines = ["<i>¿Quién ha dejado abierta la puerta del faro?</i>", "Nadie sube allí desde el último invierno."];

/** Reading a subtitle of 20,000 lines. */
export async function run(): Promise<Measurement[]> {
  const srt = Array.from({ length: 10_000 }, (_, cue) => {
    const [start, end] = [cue * 4000, cue * 4000 + 3500].map(formatSrtTimestamp);
    return `${cue + 1}\n${start} --> ${end}\n${lines.join("\n")}\n`;
  }).join("\n");
  // The same cues again and again, until there is as much text
  const cues = parseSubtitles(srt);
  const { length } = JSON.stringify(cues);
  const json = JSON.stringify(
    Array.from({ length: (cues.length * srt.length) / length }, (_, at) => cues[at % 10_000]),
  );
  const [ours, yardstick] = await compareTimes(
    25,
    () => parseSubtitles(srt),
    () => JSON.parse(json),
  );
  return [
    {
      name: "reading subtitles against JSON",
      ratio: ours / yardstick,
      limit: 3,
      detail: `${ours.toFixed(1)} ms and ${yardstick.toFixed(1)} ms for ${(srt.length / 1e6).toFixed(1)} million characters`,
    },
  ];
}
