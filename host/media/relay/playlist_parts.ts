/*
 * The converting process reads playlists through the host alone, which its library can do with http addresses only. So
 * the https ones among them get another name on the way there, and their own again on the way back.
 */

const SECURE = ".https.invalid";
const MAX_PIXELS = 1920 * 1088;

export function nameForConverter(address: string): string {
  return address.replace(/https:\/\/([^/:\s"'<>?#]+)/gi, `http://$1${SECURE}`);
}

export function originalAddress(address: string): string {
  return address.replace(/^http:\/\/([^/:?#]+)\.https\.invalid(?::80(?=[/?#]|$))?/i, "https://$1");
}

export function isPlaylist(start: Buffer): boolean {
  return /^\s*(#EXTM3U|<\?xml|<MPD[\s>])/.test(start.toString("latin1", 0, 64).replace(/^\xef\xbb\xbf/, ""));
}

export function playlistForConverter(text: string): string {
  return nameForConverter(text.includes("#EXT-X-STREAM-INF") ? withBestVariant(text) : text);
}

/** Each variant would be opened, though one is shown: the best that fits into Full HD. */
function withBestVariant(text: string): string {
  const lines = text.split(/\r?\n/).filter((line) => !line.startsWith("#EXT-X-I-FRAME-STREAM-INF"));
  const variants = lines.flatMap((line, at) => {
    if (!line.startsWith("#EXT-X-STREAM-INF")) return [];
    const [, width = 0, height = 0] = /RESOLUTION=(\d+)x(\d+)/.exec(line) ?? [];
    const bandwidth = Number(/[:,]BANDWIDTH=(\d+)/.exec(line)?.[1] ?? 0);
    return [{ at, bandwidth, fits: Number(width) * Number(height) <= MAX_PIXELS, sounds: groupIn(line, "AUDIO") }];
  });
  const [best] = variants.sort((a, b) => Number(b.fits) - Number(a.fits) || b.bandwidth - a.bandwidth);
  const others = new Set(variants.slice(1).flatMap(({ at }) => [at, at + 1]));
  const isWanted = (line: string, at: number) => {
    const isSound = line.startsWith("#EXT-X-MEDIA") && line.includes("TYPE=AUDIO");
    return !others.has(at) && (!isSound || groupIn(line, "GROUP-ID") === best?.sounds);
  };
  return lines.filter(isWanted).join("\n");
}

function groupIn(line: string, attribute: string): string | undefined {
  return new RegExp(`[:,]${attribute}="([^"]*)"`).exec(line)?.[1];
}
