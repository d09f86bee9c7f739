/**
 * Judges by the last extension alone: "a.MKV" passes, "a.mkv.part" doesn't.
 */
const videoFile = /\.(3gp|avi|flv|m2ts|m4v|mkv|mov|mp4|mpeg|mpg|ogv|ts|webm|wmv)$/i;

export function isVideoFileName(name: string): boolean {
  return videoFile.test(name);
}
