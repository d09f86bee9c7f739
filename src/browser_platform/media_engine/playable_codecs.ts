/**
 * Asks a throwaway video element which codecs of a fixed list the browser plays, and keeps the
 * result.
 */
const candidates = [
  "avc1.640028",
  "hvc1.1.6.L120.90",
  "vp8",
  "vp09.00.10.08",
  "av01.0.08M.08",
  "mp4a.40.2",
  "mp3",
  "opus",
  "vorbis",
  "flac",
  "ac-3",
  "ec-3",
];

let found: readonly string[] | null = null;

/** Codec strings that this browser decodes. */
export function playableCodecs(): readonly string[] {
  found ??= candidates.filter(playsCodec);
  return found;
}

export function playsCodec(codec: string): boolean {
  const probe = document.createElement("video");
  // Only an empty answer is a no: "maybe" counts, and one container is enough.
  return ["video/mp4", "video/webm"].some((type) => probe.canPlayType(`${type}; codecs="${codec}"`) !== "");
}
