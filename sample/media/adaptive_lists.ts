/*
 * Writes the playlists and the manifest of the adaptive stream when the module loads and keeps
 * them in a map by path, so that a request is a mere lookup. The HLS master and the DASH manifest
 * describe the same folders, and both are derived from the same qualities and languages. A path
 * without an entry, such as audio-es/index.m3u8, gives undefined, and the caller must then look
 * elsewhere.
 */
import type { Language } from "../catalogue/names.ts";
import { languageNames } from "./subtitles.ts";

/*
 * The lists of the stream with several qualities and languages, for HLS and DASH. They are there at once, before the
 * segments that they name.
 */

/** A multiple of eight: only then do sound packets end with the pictures, so that the live stream can go round. */
export const adaptiveSeconds = 120;
/**
 * Must divide adaptiveSeconds evenly, since the quotient is the number of segments: 120 / 4 = 30.
 */
export const segmentSeconds = 4;
const segmentCount = adaptiveSeconds / segmentSeconds;

/** Bits a second: what a scene takes on average, and what a lively one takes. */
export const qualities = [
  { width: 426, height: 240, codec: "avc1.640015", average: 180_000, most: 350_000 },
  { width: 854, height: 480, codec: "avc1.64001e", average: 360_000, most: 700_000 },
  { width: 1280, height: 720, codec: "avc1.64001f", average: 550_000, most: 1_200_000 },
];
const soundCodec = "mp4a.40.2";
const soundBitsPerSecond = 130_000;
/**
 * The order counts: the first language is the default sound in the HLS master.
 */
const languages: Language[] = ["es", "en"];

function master(): string {
  const media = languages.flatMap((language, index) => {
    const about = `NAME="${languageNames[language]}",LANGUAGE="${language}",AUTOSELECT=YES`;
    const isFirst = index === 0 ? "YES" : "NO";
    return [
      `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="sound",${about},DEFAULT=${isFirst},CHANNELS="2",URI="audio-${language}/index.m3u8"`,
      `#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="text",${about},DEFAULT=NO,FORCED=NO,URI="text/${language}.m3u8"`,
    ];
  });
  const variants = qualities.map(({ width, height, codec, average, most }) => {
    // A variant is played together with its sound, so both rates include it: the smallest picture
    // peaks at 350,000 + 130,000 = 480,000 bits a second.
    const rates = `BANDWIDTH=${most + soundBitsPerSecond},AVERAGE-BANDWIDTH=${average + soundBitsPerSecond}`;
    const about = `${rates},RESOLUTION=${width}x${height}`;
    const sound = `CODECS="${codec},${soundCodec}",FRAME-RATE=24.000,AUDIO="sound",SUBTITLES="text",CLOSED-CAPTIONS=NONE`;
    // The tag applies to the address on the line right after it, so the two stay in one string.
    return `#EXT-X-STREAM-INF:${about},${sound}\nvideo-${height}/index.m3u8`;
  });
  return `${["#EXTM3U", "#EXT-X-VERSION:7", "#EXT-X-INDEPENDENT-SEGMENTS", ...media, ...variants].join("\n")}\n`;
}

/**
 * The player fills in $Number%03d$, padded to three digits. Counting from 0 it asks for 000.m4s,
 * 001.m4s and so on, the same names that the HLS playlists list.
 */
const segmentTemplate = (folder: string) =>
  `<SegmentTemplate duration="${segmentSeconds}" initialization="${folder}/init.mp4" media="${folder}/$Number%03d$.m4s" startNumber="0"/>`;

function manifest(): string {
  const video = qualities.map(({ width, height, codec, average }) => {
    // Sound is a set of its own here with its own bandwidth, so the picture's rate stands without
    // it, unlike in the HLS master.
    const about = `id="v${height}" codecs="${codec}" bandwidth="${average}" width="${width}" height="${height}"`;
    return `<Representation ${about}>${segmentTemplate(`video-${height}`)}</Representation>`;
  });
  const audio = languages.map((language) => {
    const about = `id="a-${language}" codecs="${soundCodec}" bandwidth="${soundBitsPerSecond}" audioSamplingRate="48000"`;
    const representation = `<Representation ${about}>${segmentTemplate(`audio-${language}`)}</Representation>`;
    return `<AdaptationSet contentType="audio" mimeType="audio/mp4" lang="${language}"><Label>${languageNames[language]}</Label>${representation}</AdaptationSet>`;
  });
  const text = languages.map((language) => {
    // Subtitles are one file for the whole running time, hence an address and no segment template.
    const file = `<Representation id="t-${language}" bandwidth="300"><BaseURL>text/${language}.vtt</BaseURL></Representation>`;
    const role = `<Role schemeIdUri="urn:mpeg:dash:role:2011" value="subtitle"/>`;
    return `<AdaptationSet contentType="text" mimeType="text/vtt" lang="${language}">${role}<Label>${languageNames[language]}</Label>${file}</AdaptationSet>`;
  });
  // The XML declaration has to be the very first thing in the document, so not even a line break
  // may precede it.
  return `<?xml version="1.0" encoding="utf-8"?>
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" profiles="urn:mpeg:dash:profile:isoff-live:2011" type="static" mediaPresentationDuration="PT${adaptiveSeconds}S" minBufferTime="PT4S">
<Period id="1" start="PT0S">
<AdaptationSet contentType="video" mimeType="video/mp4" frameRate="24" segmentAlignment="true">
${video.join("\n")}
</AdaptationSet>
${[...audio, ...text].join("\n")}
</Period>
</MPD>
`;
}

/**
 * All files of a list last equally long, so that length is also the target duration: 4 for
 * segments, 120 for a subtitle file listed as a single piece. A map must end with a line break,
 * because the first entry follows it directly. The end tag tells players that nothing more will be
 * added.
 */
function playlist(files: readonly string[], seconds: number, map = ""): string {
  const header = `#EXTM3U\n#EXT-X-VERSION:7\n#EXT-X-TARGETDURATION:${seconds}\n#EXT-X-PLAYLIST-TYPE:VOD\n${map}`;
  return `${header}${files.map((file) => `#EXTINF:${seconds.toFixed(6)},\n${file}\n`).join("")}#EXT-X-ENDLIST\n`;
}

const segments = Array.from({ length: segmentCount }, (_, number) => `${`${number}`.padStart(3, "0")}.m4s`);

/**
 * Filled while the module loads, so the constants used by the functions above must already be set
 * by this line.
 */
const lists = new Map([
  ["master.m3u8", master()],
  ["manifest.mpd", manifest()],
  ...qualities.map(({ height }): [string, string] => [
    `video-${height}/index.m3u8`,
    playlist(segments, segmentSeconds, '#EXT-X-MAP:URI="init.mp4"\n'),
  ]),
  ...languages.map((language): [string, string] => [
    `text/${language}.m3u8`,
    playlist([`${language}.vtt`], adaptiveSeconds),
  ]),
]);

/** The list of this name, unless the stream's own maker writes it. */
export const adaptiveList = (name: string): string | undefined => lists.get(name);
