const extensions = new Set("mp4 m4v m4a mkv webm mov avi flv ts m2ts mp3 aac ac3 eac3".split(" "));
const exactTypes: Readonly<Record<string, string>> = {
  "video/mp2t": "ts",
  "audio/aac": "aac",
  "audio/mpeg": "mp3",
  "audio/mp4": "m4a",
};

export interface ProbedAnswer {
  /** The header as it came. */
  readonly contentType: string | null;
  /** The first ones. */
  readonly bytes: Uint8Array;
  /** After redirects. */
  readonly url: string;
}

/** What kind of medium it is; null for a manifest and for what can't be told. `forAudio`: when it is sound alone. */
export function probedFileExtension(
  { contentType, bytes, url }: ProbedAnswer,
  forAudio: "mp4" | "m4a" = "mp4",
): string | null {
  const type = (contentType ?? "").split(";")[0]!.trim().toLowerCase();
  if (type.includes("mpegurl") || type.includes("dash+xml")) return null;
  if (Object.hasOwn(exactTypes, type)) return exactTypes[type]!;
  if (type.includes("webm")) return "webm";
  if (type.includes("matroska")) return "mkv";
  if (type.startsWith("video/") || type.includes("mp4")) return "mp4";
  if (type.startsWith("audio/")) return forAudio;
  return extensionOfBytes(bytes, forAudio) ?? extensionOfPath(url);
}

function extensionOfBytes(bytes: Uint8Array, forAudio: string): string | null {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  if (start.startsWith("ftyp", 4)) return forAudio;
  if (start.startsWith("\x1a\x45\xdf\xa3")) return "mkv";
  if (start.startsWith("FLV\x01")) return "flv";
  if (start.startsWith("RIFF") && start.startsWith("AVI ", 8)) return "avi";
  // The mark at the start of each packet of a transport stream
  return start.startsWith("G") && (bytes.length <= 188 || bytes[188] === 0x47) ? "ts" : null;
}

function extensionOfPath(url: string): string | null {
  const name = URL.parse(url)?.pathname.split("/").at(-1) ?? "";
  const extension = name.split(".").at(-1)!.toLowerCase();
  return name.includes(".") && extensions.has(extension) ? extension : null;
}
