import type { MediaFaultCode } from "../media_fault.ts";
import type { MediaInfo, SubtitleCues } from "../media_info.ts";

/** How each track reaches the player: as it is, or encoded anew. */
export type TrackTreatment = "copy" | "encode";

/** A track of the converted medium: "video", "audio0", "audio1", ... */
export type ConvertedTrackName = "video" | `audio${number}`;

export type ConvertedTrack = { codec: string; width: number; height: number; frameRate: number; bitrate: number };

export type ConversionPlan = {
  /** Start of every segment, then the end of the last one. The same for all tracks. */
  boundariesMs: number[];
  videoEncoded: boolean;
  tracks: Partial<Record<ConvertedTrackName, ConvertedTrack>>;
};

/** What the host asks of the converting process. */
export type ConverterCalls = {
  open: { args: { address: string }; result: MediaInfo };
  convert: {
    args: { video: TrackTreatment | null; audio: TrackTreatment[]; audioIndex: number };
    result: ConversionPlan;
  };
  header: { args: { track: ConvertedTrackName }; result: Uint8Array };
  segment: { args: { track: ConvertedTrackName; index: number }; result: Uint8Array };
  cues: { args: { index: number; fromMs: number; toMs: number }; result: SubtitleCues };
  thumbnail: { args: { positionMs: number; width: number }; result: Uint8Array };
};

export type ConverterRequest = {
  [K in keyof ConverterCalls]: { id: number; call: K; args: ConverterCalls[K]["args"] };
}[keyof ConverterCalls];

export type ConverterReply =
  | { id: number; result: ConverterCalls[keyof ConverterCalls]["result"] }
  | { id: number; fault: MediaFaultCode; message: string };
