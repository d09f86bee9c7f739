/*
 * Opens a dialog with a very long list of cues, from which a line is chosen to sync the subtitles
 * to. A tap on a line closes the dialog with its start, and that value comes out of the promise.
 */
import { SubtitleCueList } from "../../src/player_kit/subtitles/cue_list/subtitle_cue_list.tsx";
import { CancelButton, pick, showDialog } from "../../src/ui_kit/index.ts";

const sayings = [
  ["<i>Nadie tiene prisa aquí.</i>"],
  ["¿Oyes el viento?", "Viene del otro lado del puerto."],
  [
    "Y sin embargo todos corren de un lado a otro, como si fuera la última noche del verano y el faro no volviera a encenderse nunca.",
  ],
];

/** A line each five seconds; the film stands at the 21st. Answers the time of the line that is chosen. */
export function chooseLine(): Promise<number | null> {
  const cues = Array.from({ length: 10_000 }, (_, index) => {
    // Cue 20 runs from 100 000 to 104 000 ms, so the position 101 000 below falls into it. The
    // texts repeat after three cues.
    return { index, start: index * 5000, end: index * 5000 + 4000, texts: sayings[index % sayings.length]! };
  });
  return showDialog<number>({
    title: pick("Sincronizar con una línea", "Sync to a line"),
    maxWidth: 608,
    content: (dialog) => (
      <SubtitleCueList
        cues={cues}
        position={101_000}
        sync={{ offset: 1000, speedFactor: 1 }}
        prompt={pick("Toca la línea que estás escuchando ahora.", "Tap the line you are hearing right now.")}
        onSelected={(start) => dialog.close(start)}
      />
    ),
    // Closes without a time, unlike the choice of a line.
    actions: (dialog) => <CancelButton onTap={() => dialog.close()} />,
  }).result;
}
