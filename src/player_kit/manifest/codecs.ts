/**
 * Finds the video MIME type for a codec list by looking up each entry's text before its first dot,
 * in lower case, so profile and level play no part.
 */
const mimeTypes: Readonly<Record<string, string>> = {
  avc1: "video/avc",
  avc3: "video/avc",
  hev1: "video/hevc",
  hvc1: "video/hevc",
  dva1: "video/dolby-vision",
  dvav: "video/dolby-vision",
  dvh1: "video/dolby-vision",
  dvhe: "video/dolby-vision",
  av01: "video/av01",
  vp08: "video/x-vnd.on2.vp8",
  vp8: "video/x-vnd.on2.vp8",
  vp09: "video/x-vnd.on2.vp9",
  vp9: "video/x-vnd.on2.vp9",
  mp4v: "video/mp4v-es",
};

/** As platforms name it, from a list such as "avc1.64001f,mp4a.40.2"; null for unknown codecs. */
export function videoMimeType(codecs: string | null): string | null {
  for (const codec of (codecs ?? "").split(",")) {
    const name = codec.trim().toLowerCase().split(".")[0]!;
    // `Object.hasOwn` keeps a name such as "constructor" from matching what objects inherit.
    if (Object.hasOwn(mimeTypes, name)) return mimeTypes[name]!;
  }
  return null;
}
