/*
 * Describes an opened medium: its container and length, and the codec, names and flags of its
 * picture, sound and subtitle tracks. `streamsOf` sorts the streams by kind, and a stream's place
 * in its list is the index that `describeMedia` reports. The conversion picks its streams through
 * the same function, so a changed filter there renumbers the tracks for both.
 */
import {
  AV_DISPOSITION_ATTACHED_PIC,
  AV_DISPOSITION_COMMENT,
  AV_DISPOSITION_DEFAULT,
  AV_DISPOSITION_FORCED,
  AV_DISPOSITION_HEARING_IMPAIRED,
  AVCOL_TRC_ARIB_STD_B67,
  AVCOL_TRC_SMPTE2084,
  AVMEDIA_TYPE_AUDIO,
  AVMEDIA_TYPE_SUBTITLE,
  AVMEDIA_TYPE_VIDEO,
  type AVMediaType,
} from "node-av/constants";
import { avGetCodecName, type CodecParameters, type Stream } from "node-av/lib";
import type { TrackAudience } from "../../../src/shared/track_audience.ts";
import type { MediaInfo } from "../media_info.ts";
import type { MediaInput } from "./media_input.ts";

type MediaStreams = { video: Stream[]; audio: Stream[]; subtitles: Stream[] };

/**
 * The streams of each kind, in the order in which tracks are numbered. Cover pictures are no video, and subtitles that
 * can't be read here are not offered.
 */
export function streamsOf(input: MediaInput): MediaStreams {
  // Indexes are given after filtering: with a cover as stream 0 and the film as stream 1, the film
  // is video track 0.
  const ofType = (type: AVMediaType) => input.streams.filter((stream) => stream.codecpar.codecType === type);
  return {
    video: ofType(AVMEDIA_TYPE_VIDEO).filter((stream) => !stream.hasDisposition(AV_DISPOSITION_ATTACHED_PIC)),
    audio: ofType(AVMEDIA_TYPE_AUDIO).filter((stream) => stream.codecpar.sampleRate > 0),
    subtitles: ofType(AVMEDIA_TYPE_SUBTITLE).filter(({ codecpar }) => subtitleCodec(codecpar) in subtitleTypes),
  };
}

/**
 * The keys are FFmpeg's codec names. The table also decides what is offered, since `streamsOf`
 * drops a codec without an entry; that is why the lookup in `describeMedia` finds one.
 */
const subtitleTypes: Record<string, string> = {
  subrip: "application/x-subrip",
  srt: "application/x-subrip",
  text: "text/plain",
  ass: "text/x-ssa",
  ssa: "text/x-ssa",
  webvtt: "text/vtt",
  mov_text: "application/x-quicktime-tx3g",
  hdmv_pgs_subtitle: "application/pgs",
  dvd_subtitle: "application/vobsub",
};
/**
 * These hold pictures instead of text. Each name needs an entry in the table above as well, or its
 * streams are never offered.
 */
const pictureSubtitles = new Set(["hdmv_pgs_subtitle", "dvd_subtitle"]);

export function describeMedia(input: MediaInput): MediaInfo {
  const { video, audio, subtitles } = streamsOf(input);
  return {
    container: containerName(input.format, [...video, ...audio]),
    durationMs: input.durationMs,
    live: false,
    video: video.map((stream, index) => ({
      index,
      codec: codecOf(stream.codecpar),
      width: stream.codecpar.width,
      height: stream.codecpar.height,
      frameRate: frameRateOf(stream),
      bitrate: Number(stream.codecpar.bitRate),
      hdr: hdrOf(stream),
    })),
    audio: audio.map((stream, index) => ({
      index,
      codec: codecOf(stream.codecpar),
      ...namesOf(stream),
      channels: stream.codecpar.channels,
      sampleRate: stream.codecpar.sampleRate,
      default: stream.hasDisposition(AV_DISPOSITION_DEFAULT),
      audience: audienceOf(stream),
    })),
    subtitles: subtitles.map((stream, index) => {
      const codec = subtitleCodec(stream.codecpar);
      return {
        index,
        codec,
        ...namesOf(stream),
        mimeType: subtitleTypes[codec]!,
        bitmap: pictureSubtitles.has(codec),
        forced: stream.hasDisposition(AV_DISPOSITION_FORCED),
        default: stream.hasDisposition(AV_DISPOSITION_DEFAULT),
        audience: audienceOf(stream),
      };
    }),
  };
}

function subtitleCodec(parameters: CodecParameters): string {
  return avGetCodecName(parameters.codecId) ?? "";
}

/**
 * The conversion puts this into its MIME type, so the detailed codec string comes first. FFmpeg's
 * plain name, such as `h264`, is used when there is none.
 */
export function codecOf(parameters: CodecParameters): string {
  return parameters.getCodecString() ?? avGetCodecName(parameters.codecId) ?? "unknown";
}

export function frameRateOf(stream: Stream): number {
  const { num, den } = stream.avgFrameRate;
  // 24000/1001 gives about 23.976. An unknown rate of 0/0 becomes 0 instead of NaN.
  return num > 0 && den > 0 ? num / den : 0;
}

export function hdrOf(stream: Stream): "pq" | "hlg" | null {
  const transfer = stream.codecpar.colorTrc;
  // The transfer curve alone decides: SMPTE 2084 is PQ and ARIB STD-B67 is HLG. An unspecified
  // curve counts as no HDR.
  if (transfer === AVCOL_TRC_SMPTE2084) return "pq";
  return transfer === AVCOL_TRC_ARIB_STD_B67 ? "hlg" : null;
}

const webmCodecs = /^(vp0?[89]|av01|opus|vorbis)/i;

function containerName(names: string, streams: Stream[]): string {
  if (names.startsWith("matroska")) {
    // FFmpeg has one reader for Matroska and WebM, so its name can't tell them apart and the
    // codecs decide. VP9 with Opus is "webm"; a single AAC track beside them makes it "matroska".
    return streams.every((stream) => webmCodecs.test(codecOf(stream.codecpar))) ? "webm" : "matroska";
  }
  // FFmpeg names a reader by a list, such as `mov,mp4,m4a`. QuickTime files therefore count as
  // "mp4" too, and for other lists the first name is taken.
  return names.startsWith("mov") ? "mp4" : (names.split(",")[0] ?? "");
}

function audienceOf(stream: Stream): TrackAudience | null {
  // A commentary that is also marked for the hearing impaired counts as commentary.
  if (stream.hasDisposition(AV_DISPOSITION_COMMENT)) return "commentary";
  return stream.hasDisposition(AV_DISPOSITION_HEARING_IMPAIRED) ? "deaf" : null;
}

function namesOf(stream: Stream): { language: string | null; label: string | null } {
  const metadata = stream.metadata?.getAll() ?? {};
  const language = metadata.language ?? "";
  // `und` is the language code for "undetermined" and says no more than a missing one.
  return {
    language: language === "" || language === "und" ? null : language,
    // MP4 files call it otherwise
    label: (metadata.title ?? metadata.name)?.trim() || null,
  };
}
