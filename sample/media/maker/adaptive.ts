/*
 * Builds one film as a set of separate streams: pictures in three sizes, sound in two languages
 * and subtitles, with an HLS master list and a DASH manifest over the same segments.
 * `makeAdaptive` writes the media first, then `renditionOf` measures the finished folders, and
 * `master` and `manifest` turn those measurements into text. The order matters, since rates and
 * segment lengths are read from the files on disk.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { adaptiveSeconds } from "../films.ts";
import { type Language, languageNames, subtitleFile } from "../subtitles.ts";
import { Container } from "./container.ts";
import { writeFilm } from "./film.ts";
import { sizeOf } from "./frame_look.ts";
import { type Sound, sampleRate } from "./music.ts";
import { bothLanguages, type Kitchen, sceneFilm } from "./recipes.ts";
import { frameRate } from "./scene_loop.ts";
import type { SceneName } from "./scenes/index.ts";

const scenes: SceneName[] = ["bahia", "sierra"];
const qualities = [
  { width: 426, height: 240 },
  { width: 854, height: 480 },
  { width: 1280, height: 720 },
];
/**
 * The order must match that of the sounds from `bothLanguages`, which `makeAdaptive` pairs with
 * these by index.
 */
const languages: Language[] = ["es", "en"];

/**
 * What the lists need to know of one finished stream; `folder` is relative to the target, as the
 * addresses in both lists are.
 */
type Rendition = { folder: string; codec: string; bitsPerSecond: number; segmentSeconds: number[] };

/**
 * Makes the folder as well, and throws if it is already there. Segments are numbered from 000,
 * which the DASH template relies on with its `startNumber` and three digits.
 */
function segmentOptions(folder: string): Record<string, string> {
  mkdirSync(folder);
  return {
    hls_time: "4",
    hls_playlist_type: "vod",
    hls_segment_type: "fmp4",
    hls_flags: "independent_segments",
    hls_segment_filename: `${folder}/%03d.m4s`,
    hls_fmp4_init_filename: "init.mp4",
  };
}

/**
 * Goes round the packets until the full length is covered, while the times keep counting up. At
 * 48,000 samples a second and 1,024 a packet, ten seconds would take 469 packets, the last one
 * reaching a little past the end.
 */
function writeSound(folder: string, sound: Sound): void {
  const track = { parameters: sound.parameters, timeBase: { num: 1, den: sampleRate } };
  const container = new Container("hls", `${folder}/index.m3u8`, [track], segmentOptions(folder));
  const length = sound.samplesPerPacket;
  for (let packet = 0; packet * length < adaptiveSeconds * sampleRate; packet++) {
    container.write(0, sound.packets[packet % sound.packets.length]!, packet * length, length);
  }
  container.finish();
}

/**
 * Call it only once the stream is finished: it adds up all files in the folder, playlist and init
 * segment included, and takes the segment lengths from the playlist. 3,000,000 bytes over 60
 * seconds would give 400,000 bits a second.
 */
function renditionOf(target: string, folder: string, codec: string | null): Rendition {
  const path = `${target}/${folder}`;
  const bytes = readdirSync(path).reduce((sum, file) => sum + statSync(`${path}/${file}`).size, 0);
  const playlist = readFileSync(`${path}/index.m3u8`, "utf8");
  return {
    folder,
    codec: codec ?? "",
    bitsPerSecond: Math.ceil((bytes * 8) / adaptiveSeconds),
    segmentSeconds: [...playlist.matchAll(/#EXTINF:([\d.]+)/g)].map((found) => Number(found[1])),
  };
}

type Video = Rendition & { width: number; height: number };
type Audio = Rendition & { language: Language };

/**
 * The group names "sound" and "text" tie the variants to their media lines. `liveMaster` removes
 * the subtitles by matching `TYPE=SUBTITLES` and `,SUBTITLES="text"` literally, so a change of
 * name or of attribute order here has to be made there too.
 */
function master(videos: Video[], audios: Audio[]): string {
  const media = audios.flatMap(({ folder, language }, index) => {
    const about = `NAME="${languageNames[language]}",LANGUAGE="${language}",AUTOSELECT=YES`;
    const isFirst = index === 0 ? "YES" : "NO";
    return [
      `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="sound",${about},DEFAULT=${isFirst},CHANNELS="2",URI="${folder}/index.m3u8"`,
      `#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="text",${about},DEFAULT=NO,FORCED=NO,URI="text/${language}.m3u8"`,
    ];
  });
  // Any variant may be played with either language, so the larger sound rate is counted.
  const soundRate = Math.max(...audios.map((audio) => audio.bitsPerSecond));
  const variants = videos.map(({ folder, codec, bitsPerSecond, width, height }) => {
    const bandwidth = bitsPerSecond + soundRate;
    // The peak is put at one and a half times the average: 800,000 for pictures and 128,000 for
    // sound give an average of 928,000 and a peak of 1,392,000.
    const about = `BANDWIDTH=${Math.ceil(bandwidth * 1.5)},AVERAGE-BANDWIDTH=${bandwidth},RESOLUTION=${width}x${height}`;
    // The first sound's codec stands for all of them, so the languages must share one codec and
    // there must be at least one.
    const codecs = `CODECS="${codec},${audios[0]!.codec}",FRAME-RATE=${frameRate}.000`;
    return `#EXT-X-STREAM-INF:${about},${codecs},AUDIO="sound",SUBTITLES="text"\n${folder}/index.m3u8`;
  });
  return `${["#EXTM3U", "#EXT-X-VERSION:7", "#EXT-X-INDEPENDENT-SEGMENTS", ...media, ...variants].join("\n")}\n`;
}

/**
 * Lengths are whole ticks of `timescale`: 4 seconds at 24 ticks are 96. No start times are given,
 * so each segment begins where the one before it ends.
 */
function segmentTemplate(folder: string, timescale: number, segmentSeconds: number[]): string {
  const lengths = segmentSeconds.map((seconds) => `<S d="${Math.round(seconds * timescale)}"/>`).join("");
  const names = `initialization="${folder}/init.mp4" media="${folder}/$Number%03d$.m4s" startNumber="0"`;
  return `<SegmentTemplate timescale="${timescale}" ${names}><SegmentTimeline>${lengths}</SegmentTimeline></SegmentTemplate>`;
}

/**
 * The sizes share one adaptation set, which lets a player switch between them; each language has a
 * set of its own, because it is a choice and not a quality. Pictures count in frames and sound in
 * samples, so that segment lengths come out as whole numbers.
 */
function manifest(videos: Video[], audios: Audio[]): string {
  const video = videos.map(({ folder, codec, bitsPerSecond, width, height, segmentSeconds }) => {
    const about = `id="v${height}" codecs="${codec}" bandwidth="${bitsPerSecond}" width="${width}" height="${height}"`;
    return `<Representation ${about}>${segmentTemplate(folder, frameRate, segmentSeconds)}</Representation>`;
  });
  const audio = audios.map(({ folder, language, codec, bitsPerSecond, segmentSeconds }) => {
    const about = `id="a-${language}" codecs="${codec}" bandwidth="${bitsPerSecond}" audioSamplingRate="${sampleRate}"`;
    const representation = `<Representation ${about}>${segmentTemplate(folder, sampleRate, segmentSeconds)}</Representation>`;
    return `<AdaptationSet contentType="audio" mimeType="audio/mp4" lang="${language}"><Label>${languageNames[language]}</Label>${representation}</AdaptationSet>`;
  });
  const text = languages.map((language) => {
    const file = `<Representation id="t-${language}" bandwidth="300"><BaseURL>text/${language}.vtt</BaseURL></Representation>`;
    const role = `<Role schemeIdUri="urn:mpeg:dash:role:2011" value="subtitle"/>`;
    return `<AdaptationSet contentType="text" mimeType="text/vtt" lang="${language}">${role}<Label>${languageNames[language]}</Label>${file}</AdaptationSet>`;
  });
  // The XML declaration must be the very first characters, so nothing may come between the
  // backtick and it.
  return `<?xml version="1.0" encoding="utf-8"?>
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" profiles="urn:mpeg:dash:profile:isoff-live:2011" type="static" mediaPresentationDuration="PT${adaptiveSeconds}S" minBufferTime="PT4S">
<Period id="1" start="PT0S">
<AdaptationSet contentType="video" mimeType="video/mp4" frameRate="${frameRate}" segmentAlignment="true">
${video.join("\n")}
</AdaptationSet>
${[...audio, ...text].join("\n")}
</Period>
</MPD>
`;
}

/**
 * Each language is one whole file listed as a single segment, which is why the target duration is
 * the length of the film: it can't be less than the longest segment.
 */
function writeSubtitles(folder: string): void {
  mkdirSync(folder);
  const header = `#EXTM3U\n#EXT-X-VERSION:7\n#EXT-X-TARGETDURATION:${adaptiveSeconds}\n#EXT-X-PLAYLIST-TYPE:VOD`;
  for (const language of languages) {
    writeFileSync(`${folder}/${language}.vtt`, subtitleFile("vtt", language, adaptiveSeconds));
    const list = `${header}\n#EXTINF:${adaptiveSeconds}.0,\n${language}.vtt\n#EXT-X-ENDLIST\n`;
    writeFileSync(`${folder}/${language}.m3u8`, list);
  }
}

/** One film in several qualities and languages; the same segments serve HLS and DASH. */
export async function makeAdaptive(target: string, kitchen: Kitchen): Promise<void> {
  // Throws if the target exists, so a new run needs the old folder gone; the parent folder must be
  // there.
  mkdirSync(target);
  const videos: Video[] = [];
  for (const { width, height } of qualities) {
    const folder = `video-${height}`;
    const options = segmentOptions(`${target}/${folder}`);
    // The codec string is known only when pictures arrive, so the generator below notes it from
    // the first one while passing them all on.
    let codec: string | null = null;
    const film = await sceneFilm(scenes, adaptiveSeconds, sizeOf(width, height), kitchen);
    const pictures = (async function* () {
      for await (const picture of film) {
        codec ??= picture.parameters.getCodecString();
        yield picture;
      }
    })();
    // No sound goes in here, as the sizes share the separate sound streams. It must be awaited:
    // until then `codec` isn't set and the folder isn't complete.
    await writeFilm(`${target}/${folder}/index.m3u8`, "hls", { pictures, sounds: [] }, kitchen.pause, options);
    videos.push({ ...renditionOf(target, folder, codec), width, height });
  }
  const audios = (await bothLanguages(2)).map(({ sound }, index): Audio => {
    const language = languages[index]!;
    const folder = `audio-${language}`;
    writeSound(`${target}/${folder}`, sound);
    return { ...renditionOf(target, folder, sound.parameters.getCodecString()), language };
  });
  writeSubtitles(`${target}/text`);
  writeFileSync(`${target}/master.m3u8`, master(videos, audios));
  writeFileSync(`${target}/manifest.mpd`, manifest(videos, audios));
}
