import type { MediaFaultCode } from "../media_fault.ts";
import type { MediaInfo, SubtitleCues } from "../media_info.ts";

export type MediaAddress = {
  url: string;
  /** For a playlist: all that it names is asked for through this address, with this header. */
  through: { proxy: string; header: string } | null;
};

/** How each track reaches the player: as it is, or encoded anew. */
export type TrackTreatment = "copy" | "encode";

export type Treatments = {
  video: TrackTreatment | null;
  audio: TrackTreatment[];
  /** A file of subtitles to be drawn into encoded pictures. Its path holds no characters that filters would have to escape. */
  burntIn?: string;
};

export type StreamBeginning = {
  /** To ask for more of it. */
  stream: number;
  mimeType: string;
  /** There is sound, but nobody can decode it. */
  isSilent: boolean;
  part: Uint8Array;
};

/** A part of a film that can be played without those before it. */
export type FilmPiece = {
  /** What comes before all pieces. It changes when a track turns out not to be copyable. */
  header: Uint8Array;
  piece: Uint8Array;
};

/** What the host asks of the converting process. */
export type ConverterCalls = {
  open: { args: { address: MediaAddress }; result: MediaInfo };
  /** A stream from this place on. It ends the one before. */
  begin: { args: { fromMs: number; audioIndex: number; treatments: Treatments }; result: StreamBeginning };
  /** From the last key frame at or before one place to the last one at or before the other. */
  piece: { args: { fromMs: number; toMs: number; audioIndex: number; treatments: Treatments }; result: FilmPiece };
  /** Null at the end of the film. */
  more: { args: { stream: number }; result: Uint8Array | null };
  cues: { args: { index: number; fromMs: number; toMs: number }; result: SubtitleCues };
  thumbnail: { args: { positionMs: number; width: number }; result: Uint8Array };
  /** The same for a file, whatever else is open. */
  still: { args: { path: string; width: number }; result: Uint8Array };
};

export type ConverterRequest = {
  [K in keyof ConverterCalls]: { id: number; call: K; args: ConverterCalls[K]["args"] };
}[keyof ConverterCalls];

export type ConverterReply =
  | { id: number; result: ConverterCalls[keyof ConverterCalls]["result"] }
  | { id: number; fault: MediaFaultCode; message: string };
