const mediaExtensions = new Set(
  "mp4 m4v mkv avi mov webm ts m2ts wmv flv 3gp mp3 aac m4a flac wav ogg opus m3u8 mpd ism torrent".split(" "),
);
const subtitleExtensions = new Set("srt vtt ass ssa sub txt".split(" "));

/** Whether a link leads to a page, on which the medium has to be found first. */
export function isWebPageLink(text: string): boolean {
  const address = URL.parse(text.trim());
  if (!address || !/^https?:$/.test(address.protocol)) return false;
  const { hostname, pathname } = address;
  if (!hostname.includes(".") || /^\d{1,3}(\.\d{1,3}){3}$/.test(hostname)) return false;
  const name = pathname.split("/").at(-1)!;
  return !name.includes(".") || !mediaExtensions.has(name.split(".").at(-1)!.toLowerCase());
}

/** "srt" when the address doesn't tell. */
export function subtitleExtensionFromUrl(address: string): string {
  const path = address.toLowerCase().split("?")[0]!.split("#")[0]!;
  const extension = path.slice(path.lastIndexOf(".") + 1);
  return subtitleExtensions.has(extension) ? extension : "srt";
}
