/** Subtitles of every film: a line each five seconds, shown for four, that begins with the time it belongs to. */
export type Language = "es" | "en";
export type Cue = { from: number; to: number; text: string };

const every = 5;
const shown = 4;

const lines: Record<Language, string[]> = {
  es: [
    "La luz llega despacio.",
    "Nadie tiene prisa aquí.",
    "¿Oyes el viento?",
    "Todo cambia, y todo vuelve.",
    "Un momento más, por favor.",
    "Desde lejos parece un sueño.",
    "Cuéntame otra vez aquel viaje.",
    "Mañana será otro día.",
  ],
  en: [
    "The light comes slowly.",
    "Nobody is in a hurry here.",
    "Can you hear the wind?",
    "Everything changes, and returns.",
    "One more moment, please.",
    "From afar it looks like a dream.",
    "Tell me about that journey again.",
    "Tomorrow is another day.",
  ],
};

export const languageNames: Record<Language, string> = { es: "Español", en: "English" };

export function cuesOf(language: Language, seconds: number): Cue[] {
  const cues: Cue[] = [];
  for (let from = 1; from + shown <= seconds; from += every) {
    const clock = `${Math.floor(from / 60)}:${`${from % 60}`.padStart(2, "0")}`;
    const line = lines[language][cues.length % lines[language].length];
    cues.push({ from, to: from + shown, text: `${clock} · ${line}` });
  }
  return cues;
}

function clock(seconds: number, mark: string, digits: number): string {
  const two = (value: number) => `${Math.floor(value)}`.padStart(2, "0");
  return `${two(seconds / 3600)}:${two((seconds / 60) % 60)}:${two(seconds % 60)}${mark}${"0".repeat(digits)}`;
}

const writers = {
  srt: (cues: Cue[]) =>
    cues.map((cue, n) => `${n + 1}\n${clock(cue.from, ",", 3)} --> ${clock(cue.to, ",", 3)}\n${cue.text}\n`).join("\n"),
  vtt: (cues: Cue[]) =>
    `WEBVTT\n\n${cues.map((cue) => `${clock(cue.from, ".", 3)} --> ${clock(cue.to, ".", 3)}\n${cue.text}\n`).join("\n")}`,
  ass: (cues: Cue[]) =>
    `[Script Info]\nScriptType: v4.00+\nPlayResX: 960\nPlayResY: 540\n\n[V4+ Styles]\n${[
      "Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding",
      "Style: Default,Arial,34,&H00FFFFFF,&H000000FF,&H00202020,&H80000000,0,0,0,0,100,100,0,0,1,2,1,2,40,40,30,1",
    ].join("\n")}\n\n[Events]\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n${cues
      .map((cue) => `Dialogue: 0,${clock(cue.from, ".", 2)},${clock(cue.to, ".", 2)},Default,,0,0,0,,${cue.text}\n`)
      .join("")}`,
};

export type SubtitleFormat = keyof typeof writers;

export function subtitleFile(format: SubtitleFormat, language: Language, seconds: number): string {
  return writers[format](cuesOf(language, seconds));
}
