import { extname } from "node:path";

/** Of files that the application writes for itself into folders of the user. */
const ownPrefix = ".tarvix_";

const videoTypes: Readonly<Record<string, string>> = {
  mp4: "video/mp4",
  m4v: "video/mp4",
  mkv: "video/x-matroska",
  webm: "video/webm",
  mov: "video/quicktime",
  avi: "video/x-msvideo",
  ts: "video/mp2t",
  m2ts: "video/mp2t",
  wmv: "video/x-ms-wmv",
  flv: "video/x-flv",
  "3gp": "video/3gpp",
  mpg: "video/mpeg",
  mpeg: "video/mpeg",
  ogv: "video/ogg",
};

const audioTypes: Readonly<Record<string, string>> = {
  mp3: "audio/mpeg",
  m4a: "audio/mp4",
  aac: "audio/aac",
  flac: "audio/flac",
  wav: "audio/wav",
  ogg: "audio/ogg",
  opus: "audio/ogg",
};

/** Null for a file that is neither video nor audio. */
export function mediaTypeOf(name: string): { kind: "video" | "audio"; mimeType: string } | null {
  const extension = extensionOf(name);
  const video = videoTypes[extension];
  if (video) return { kind: "video", mimeType: video };
  const audio = audioTypes[extension];
  return audio ? { kind: "audio", mimeType: audio } : null;
}

export function isTorrentName(name: string): boolean {
  return extensionOf(name) === "torrent";
}

/** What systems don't show: on drives of Windows also deleted files, and what programs keep for themselves. */
export function isHiddenName(name: string): boolean {
  return /^(\.|(\$recycle\.bin|system volume information|appdata|programdata)$)/i.test(name);
}

/** The name that a file carries while its content is still coming: "Film_incompleted.mkv". */
export function incompleteName(name: string): string {
  const extension = extname(name);
  return `${name.slice(0, name.length - extension.length)}_incompleted${extension}`;
}

/** A download that is still being written. */
export function isUnfinishedName(name: string): boolean {
  const lower = name.toLowerCase();
  return lower.includes("_incompleted.") || lower.endsWith(".part") || lower.startsWith(ownPrefix);
}

function extensionOf(name: string): string {
  return extname(name).slice(1).toLowerCase();
}
