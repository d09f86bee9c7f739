/*
 * Builds the subtitles of a film as text in SRT, WebVTT or ASS. `cuesOf` lays out the cues in
 * whole seconds, and `subtitleFile` has the writer of the wanted format turn them into a file,
 * with `clock` for the times. Nothing is stored: the same language, length and kind of film give
 * the same cues again.
 */
import { type Language, type Text, textOf } from "../catalogue/names.ts";
import { type Edition, openingSeconds } from "./edition.ts";

/** Subtitles of every film: a line each five seconds, shown for four. */
export type Cue = { from: number; to: number; text: string };

const every = 5;
/**
 * Less than `every`, so that one cue is gone a second before the next comes.
 */
const shown = 4;

export const captionLines: readonly Text[] = (
  [
    "La luz llega despacio. | The light comes slowly.",
    "Nadie tiene prisa aquí. | Nobody is in a hurry here.",
    "¿Oyes el viento? | Can you hear the wind?",
    "Todo cambia, y todo vuelve. | Everything changes, and returns.",
    "Un momento más, por favor. | One more moment, please.",
    "Desde lejos parece un sueño. | From afar it looks like a dream.",
    "Cuéntame otra vez aquel viaje. | Tell me about that journey again.",
    "Mañana será otro día. | Tomorrow is another day.",
    "No mires atrás todavía. | Don't look back yet.",
    "Aquí empezó todo. | This is where it all began.",
    "Guarda silencio y escucha. | Keep quiet and listen.",
    "Hay caminos que no salen en los mapas. | Some paths are on no map.",
    "¿Y si nos quedamos? | What if we stay?",
    "Mi abuela decía que el mar recuerda. | My grandmother said that the sea remembers.",
    "Nunca había visto un cielo así. | I had never seen a sky like this.",
    "Falta poco para que anochezca. | It will soon be dark.",
    "Dame la mano. | Give me your hand.",
    "Lo importante es llegar juntos. | What matters is that we arrive together.",
    "Alguien ha dejado una luz encendida. | Somebody has left a light on.",
    "¿Te acuerdas de la canción? | Do you remember the song?",
    "Era más bonita de lo que pensaba. | It was prettier than I thought.",
    "Podríamos volver en invierno. | We could come back in winter.",
    "No hace falta decir nada. | There is no need to say anything.",
    "Hasta la próxima, entonces. | Until next time, then.",
  ] as const
).map(textOf);

export const languageNames: Record<Language, string> = { es: "Español", en: "English" };

/** A title's lines begin behind its opening; in other films, for tests, each begins with the time that it belongs to. */
export function cuesOf(language: Language, seconds: number, edition: Edition | null): Cue[] {
  const cues: Cue[] = [];
  // Only cues that end within the film are made. A film of 100 seconds without an edition gets 20,
  // from 1, 6 and so on to 96, the last ending just at 100.
  for (let from = 1 + (edition ? openingSeconds : 0); from + shown <= seconds; from += every) {
    // The number of cues so far picks the line, so after the last line the first comes again.
    const line = captionLines[cues.length % captionLines.length]![language];
    const time = `${Math.floor(from / 60)}:${`${from % 60}`.padStart(2, "0")}`;
    cues.push({ from, to: from + shown, text: edition ? line : `${time} · ${line}` });
  }
  return cues;
}

/**
 * Whole seconds only: the digits behind the mark are zeros. 3725 with "," and 3 gives
 * "01:02:05,000".
 */
function clock(seconds: number, mark: string, digits: number): string {
  const two = (value: number) => `${Math.floor(value)}`.padStart(2, "0");
  return `${two(seconds / 3600)}:${two((seconds / 60) % 60)}:${two(seconds % 60)}${mark}${"0".repeat(digits)}`;
}

const writers = {
  // SRT counts its cues from 1 and has a comma before the milliseconds. Joining with a line break
  // leaves the empty line that parts two cues.
  srt: (cues: Cue[]) =>
    cues.map((cue, n) => `${n + 1}\n${clock(cue.from, ",", 3)} --> ${clock(cue.to, ",", 3)}\n${cue.text}\n`).join("\n"),
  vtt: (cues: Cue[]) =>
    `WEBVTT\n\n${cues.map((cue) => `${clock(cue.from, ".", 3)} --> ${clock(cue.to, ".", 3)}\n${cue.text}\n`).join("\n")}`,
  // Font size and margins are in units of the 960 by 540 given here, which players scale to the
  // film.
  ass: (cues: Cue[]) =>
    `[Script Info]\nScriptType: v4.00+\nPlayResX: 960\nPlayResY: 540\n\n[V4+ Styles]\n${[
      "Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding",
      "Style: Default,Arial,34,&H00FFFFFF,&H000000FF,&H00202020,&H80000000,0,0,0,0,100,100,0,0,1,2,1,2,40,40,30,1",
    ].join("\n")}\n\n[Events]\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n${cues
      .map((cue) => `Dialogue: 0,${clock(cue.from, ".", 2)},${clock(cue.to, ".", 2)},Default,,0,0,0,,${cue.text}\n`)
      .join("")}`,
};

/**
 * Follows from the writers, so a new one extends it by itself; the pattern of the subtitle route
 * names the formats separately.
 */
export type SubtitleFormat = keyof typeof writers;

export function subtitleFile(format: SubtitleFormat, cues: Cue[]): string {
  return writers[format](cues);
}
