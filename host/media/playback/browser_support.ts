import type { TrackTreatment, Treatments } from "../converter/messages.ts";
import type { MediaInfo } from "../media_info.ts";

const browserContainers = new Set(["mp4", "webm", "mp3", "ogg", "flac", "wav", "aac"]);
const h264Profiles = /^avc[13]\.(42|4d|58|64)/i;
/** What an MP4 made here may hold. */
const copiedFamilies = new Set(["h264", "hevc", "vp9", "av1", "aac", "opus", "flac"]);
const families: [RegExp, string][] = [
  [/^avc[13]/i, "h264"],
  [/^(hvc1|hev1)/i, "hevc"],
  [/^(vp9|vp09)/i, "vp9"],
  [/^(vp8|vp08)/i, "vp8"],
  [/^av01/i, "av1"],
  [/^mp4a\.(69|6b|40\.34)|^mp3/i, "mp3"],
  [/^mp4a\.40\.3[23]/i, "mp2"],
  [/^(mp4a|aac)/i, "aac"],
  [/^ac-?3/i, "ac3"],
  [/^(ec-3|eac3)/i, "eac3"],
];

function codecFamily(codec: string): string {
  return families.find(([pattern]) => pattern.test(codec))?.[1] ?? codec.toLowerCase();
}

/** Whether the browser decodes a codec, by the codec strings that it says it plays. */
function plays(codec: string, canPlay: readonly string[]): boolean {
  const family = codecFamily(codec);
  if (family === "h264" && !h264Profiles.test(codec)) return false;
  return canPlay.some((known) => codecFamily(known) === family);
}

/** Whether the browser plays the file as it is, with no choice of sound lost. */
export function playsDirectly(media: MediaInfo, canPlay: readonly string[]): boolean {
  return (
    browserContainers.has(media.container) &&
    media.audio.length <= 1 &&
    [...media.video, ...media.audio].every((track) => plays(track.codec, canPlay))
  );
}

/** What has to be encoded anew, and what can be passed on. */
export function treatmentsFor(media: MediaInfo, canPlay: readonly string[]): Treatments {
  const treatment = ({ codec }: { codec: string }): TrackTreatment =>
    copiedFamilies.has(codecFamily(codec)) && plays(codec, canPlay) ? "copy" : "encode";
  const video = media.video[0];
  return { video: video === undefined ? null : treatment(video), audio: media.audio.map(treatment) };
}
