import type { Content } from "./content.ts";
import { bytesContent } from "./content.ts";

/*
 * A live stream that never ends: the stored one goes round, and the times inside its segments go on counting.
 */

const epoch = Date.UTC(2026, 0, 1);
const segmentSeconds = 4;
const shownSegments = 15;

/** The stored master list without subtitles: their times belong to the stored film. */
export function liveMaster(master: string): string {
  return master
    .split("\n")
    .filter((line) => !line.includes("TYPE=SUBTITLES"))
    .join("\n")
    .replaceAll(',SUBTITLES="text"', "");
}

/** The last minute, as a list. */
export function livePlaylist(stored: string, now: number): string {
  const lengths = [...stored.matchAll(/#EXTINF:([\d.]+)/g)].map((found) => found[1]!);
  const end = Math.floor((now - epoch) / 1000 / segmentSeconds);
  const lines = ["#EXTM3U", "#EXT-X-VERSION:7", "#EXT-X-TARGETDURATION:5"];
  lines.push(`#EXT-X-MEDIA-SEQUENCE:${end - shownSegments}`, '#EXT-X-MAP:URI="init.mp4"');
  for (let number = end - shownSegments; number < end; number++) {
    const begin = new Date(epoch + number * segmentSeconds * 1000).toISOString();
    lines.push(`#EXT-X-PROGRAM-DATE-TIME:${begin}`, `#EXTINF:${lengths[number % lengths.length]},`, `${number}.m4s`);
  }
  return `${lines.join("\n")}\n`;
}

/** Which stored segment a live one repeats, and how many seconds later it is. */
export function liveSegment(number: number, stored: string): { name: string; secondsLater: number } {
  const count = stored.split("#EXTINF").length - 1;
  const name = `${number % count}`.padStart(3, "0");
  return { name: `${name}.m4s`, secondsLater: Math.floor(number / count) * count * segmentSeconds };
}

/** Moves the decode time of every fragment. */
export function moveSegment(segment: Buffer, init: Buffer, secondsLater: number): Content {
  const timescale = init.readUInt32BE(init.indexOf("mdhd") + 16);
  const moved = Buffer.from(segment);
  for (let at = moved.indexOf("tfdt"); at >= 0; at = moved.indexOf("tfdt", at + 16)) {
    const isWide = moved[at + 4] === 1;
    if (!isWide) throw new Error("a segment with short times can't go on for ever");
    moved.writeBigUInt64BE(moved.readBigUInt64BE(at + 8) + BigInt(secondsLater * timescale), at + 8);
  }
  return bytesContent(moved, "video/iso.segment", `${secondsLater}`);
}
