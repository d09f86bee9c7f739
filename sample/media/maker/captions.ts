/*
 * Turns subtitle cues into caption tracks that `writeFilm` can put beside pictures and sound,
 * either as text or as drawn pictures. Both kinds share the millisecond time base and the language
 * codes; they differ in the codec and in how many packets a cue takes.
 */
import {
  AV_CODEC_ID_HDMV_PGS_SUBTITLE,
  AV_CODEC_ID_SUBRIP,
  type AVCodecID,
  AVMEDIA_TYPE_SUBTITLE,
  CodecParameters,
} from "node-av";
import type { Language } from "../../catalogue/names.ts";
import { type Cue, languageNames } from "../subtitles.ts";
import { packetOf } from "./container.ts";
import type { CaptionTrack } from "./film.ts";
import { clearedPicture, drawCaption, screen, shownPicture } from "./picture_captions.ts";

/**
 * Cue times are in seconds and are multiplied by 1000 to fit this.
 */
const timeBase = { num: 1, den: 1000 };
const threeLetters: Record<Language, string> = { es: "spa", en: "eng" };

/**
 * No encoder is involved, so type and codec are set by hand.
 */
function parametersFor(codec: AVCodecID): CodecParameters {
  const parameters = new CodecParameters();
  parameters.alloc();
  parameters.codecType = AVMEDIA_TYPE_SUBTITLE;
  parameters.codecId = codec;
  return parameters;
}

export function textCaptions(language: Language, cues: Cue[]): CaptionTrack {
  return {
    parameters: parametersFor(AV_CODEC_ID_SUBRIP),
    timeBase,
    language: threeLetters[language],
    title: languageNames[language],
    captions: cues.map(({ from, to, text }) => ({
      packet: packetOf(Buffer.from(text)),
      from: from * 1000,
      duration: (to - from) * 1000,
    })),
  };
}

/** Captions as pictures, the way discs carry them. */
export function pictureCaptions(language: Language, cues: Cue[]): CaptionTrack {
  const parameters = parametersFor(AV_CODEC_ID_HDMV_PGS_SUBTITLE);
  parameters.width = screen.width;
  parameters.height = screen.height;
  // A picture stays until it is cleared, so each cue gives two packets. A cue from 2.5 to 4 is
  // shown at 2500 for 1500 and cleared at 4000; the third cue has the numbers 4 and 5, so numbers
  // never repeat within a track.
  return {
    parameters,
    timeBase,
    language: threeLetters[language],
    title: `${languageNames[language]} (${language === "es" ? "imagen" : "picture"})`,
    captions: cues.flatMap(({ from, to, text }, index) => [
      {
        packet: packetOf(shownPicture(drawCaption(text), index * 2)),
        from: from * 1000,
        duration: (to - from) * 1000,
      },
      { packet: packetOf(clearedPicture(index * 2 + 1)), from: to * 1000, duration: 0 },
    ]),
  };
}
