/*
 * Checks that the time of many parsers grows about in step with the length of their input, even
 * for texts built to slow them down. `readers` pairs each parser with functions that make such
 * texts of a given length. `growth` finds a length that takes long enough to time, then
 * `growthFrom` compares it with four times that length. `measureAll` goes through all pairs,
 * repeats those that look bad and sorts them by ratio; `run` reports the worst.
 */
import createPropertyList from "bplist-creator";
import { zipSync } from "fflate";
import { readPropertyList } from "../host/cast/airplay/property_list.ts";
import { partsOfOutsideName } from "../host/channels/allowed_paths.ts";
import { manifestForReceiver } from "../host/core/cast_gateway/dash/manifest.ts";
import { masterForReceiver } from "../host/core/cast_gateway/hls/master_playlist.ts";
import { mediaForReceiver } from "../host/core/cast_gateway/hls/media_playlist.ts";
import { withShownAddresses } from "../host/core/engine/shown_address.ts";
import { ratingOnPage } from "../host/core/titles/page_rating.ts";
import { parseTorrentBytes } from "../host/core/torrents/process/torrent_bytes.ts";
import { readContents } from "../host/core/torrents/process/torrent_contents.ts";
import { textOfPacket } from "../host/media/converter/subtitles/text_of_packet.ts";
import { playlistForConverter } from "../host/media/relay/playlist_parts.ts";
import { readRendererDescription } from "../src/cast/dlna/renderer_description.ts";
import { parseDashManifest } from "../src/player_kit/manifest/dash_manifest.ts";
import { largestManifest } from "../src/player_kit/manifest/download_manifest.ts";
import { closestTrack } from "../src/player_kit/tracks/closest_track.ts";
import { findInfoSpan } from "../src/shared/bencode.ts";
import { dashBaseUrl, readDash } from "../src/shared/dash/read_dash.ts";
import { readHls } from "../src/shared/hls/read_hls.ts";
import { seriesItemFromDetailsUrl } from "../src/shared/items/index.ts";
import { ItemBox } from "../src/shared/messages/index.ts";
import { plainCueText } from "../src/shared/subtitles/cue_text.ts";
import { largestSubtitle } from "../src/shared/subtitles/files/subtitle_file_names.ts";
import { unpackSubtitleFile } from "../src/shared/subtitles/files/unpack_subtitles.ts";
import { joinSubtitles } from "../src/shared/subtitles/join_subtitles.ts";
import { parseSubtitles } from "../src/shared/subtitles/parse_subtitles.ts";
import { readZipEntries } from "../src/shared/zip/zip_entries.ts";
import type { Measurement } from "./measurement.ts";

/**
 * How much longer the second text is than the first.
 */
const times = 4;
/**
 * Linear work grows by 4 and quadratic work by 16, so 6 leaves room for noise and still tells them
 * apart.
 */
const mostGrowth = 6;
const runs = 5;
/**
 * How often a pair that keeps growing too fast is measured before its result stands.
 */
const mostLooks = 3;
/** Shorter times say more of the machine than of the reader. */
const leastMs = 20;
/** Only what grows too fast takes so long, and there is no need to see it again and again. */
const plentyMs = 1000;
/**
 * The search for a suitable length starts here and doubles, so lengths stay powers of two.
 */
const firstLength = 4096;
/** Longer ones leave the processor's cache, which takes time of its own. */
const longestText = 1024 * 1024;
const address = "https://site.example/film/manifest";

/** Texts that a stranger could make to hold a reader up, each about as long as it is asked for. */
interface Reader<T> {
  readonly name: string;
  /** In characters or bytes; the reader refuses longer texts. */
  readonly longest: number;
  /**
   * By what the text holds. The key becomes part of the name in the results.
   */
  readonly texts: Readonly<Record<string, (length: number) => T>>;
  /**
   * The result is thrown away; if it is a promise, it is awaited within the measured time.
   */
  read(text: T): unknown;
}

/**
 * Checks `texts` and `read` of one entry against the same `T`, then drops `T` so that entries for
 * strings, buffers and arrays fit into one list. A text may therefore go to no other entry's
 * `read`.
 */
function reader<T>(about: Reader<T>): Reader<unknown> {
  return about as Reader<unknown>;
}

/**
 * Repeats whole pieces, so the text can get a little longer than asked for: "abc" for a length of
 * 10 gives 4 pieces and 12 characters.
 */
const fill = (piece: string, length: number) => piece.repeat(Math.ceil(length / piece.length));
/**
 * Counts the pieces by the length of one with a five-digit number, so small numbers leave the text
 * shorter. For `a0="" ` and a length of 1000 there are 1000 / 10 = 100 pieces, but together they
 * have 690 characters.
 */
const numbered = (piece: (number: number) => string, length: number) =>
  Array.from({ length: Math.ceil(length / piece(10_000).length) }, (_, number) => piece(number)).join("");

const dialogue = "Dialogue: 0:00:01.00,0:00:02.00,A,Yes\n";
const cue = "00:01.000 --> 00:02.000\nYes\n\n";
/**
 * `about` takes attributes of the root element.
 */
const dash = (inside: string, about = "") => `<MPD ${about}><Period duration="PT1H">${inside}</Period></MPD>`;
const dashSet = '<AdaptationSet contentType="text" mimeType="text/vtt"/>';
const device = (inside: string) =>
  `<root><device><deviceType>MediaRenderer</deviceType><UDN>1</UDN>${inside}</device></root>`;
const service = "<service><serviceType>:AVTransport:</serviceType><controlURL>a</controlURL></service>";

/**
 * Where two things are many, each gets half the length. A reader that goes through all of one for
 * each of the other then does 16 times the work on four times the text, which a text with many of
 * one thing alone would not show.
 */
const dashTexts = {
  "many sets": (length: number) => dash(fill(dashSet, length)),
  "many sets below a long address": (length: number) =>
    dash(`<BaseURL>${fill("a", Math.min(length / 2, 8000))}/</BaseURL>${fill(dashSet, length / 2)}`),
  "many sets and many addresses": (length: number) =>
    dash(fill("<BaseURL>a</BaseURL>", length / 2) + fill(dashSet, length / 2)),
  "many sets and a long time line": (length: number) =>
    dash(
      `<SegmentTemplate media="$Time$"><SegmentTimeline>${fill('<S d="9"/>', length / 2)}</SegmentTimeline></SegmentTemplate>${fill(dashSet, length / 2)}`,
    ),
  "many sets and many attributes": (length: number) =>
    dash(
      `<SegmentTemplate media="a" duration="9" ${numbered((number) => `a${number}="" `, length / 2)}/>${fill(dashSet, length / 2)}`,
    ),
  ...Object.fromEntries(
    ["codecs", "frameRate"].map((name) => [
      `many qualities and long ${name}`,
      (length: number) =>
        dash(
          `<AdaptationSet contentType="video" ${name}="${fill("1", length / 2)}">${fill("<Representation/>", length / 2)}</AdaptationSet>`,
        ),
    ]),
  ),
  "many sets and many empty segments": (length: number) =>
    dash(`<SegmentList>${fill("<SegmentURL/>", length / 2)}</SegmentList>${fill(dashSet, length / 2)}`),
  "many sets and many empty times": (length: number) =>
    dash(
      `<SegmentTemplate media="$Time$"><SegmentTimeline>${fill('<S d="0"/>', length / 2)}</SegmentTimeline></SegmentTemplate>${fill(dashSet, length / 2)}`,
    ),
  "many sets after a long name": (length: number) =>
    `<${fill("m", length / 2)}:MPD><m:Period>${fill(dashSet, length / 2)}`,
  "many parts": (length: number) => `<MPD>${fill(`<Period>${dashSet}</Period>`, length)}</MPD>`,
  "many open tags": (length: number) => dash(fill("<a ", length)),
  "many ends": (length: number) => dash(`<${fill("a", length / 2)}>${fill("</a>", length / 2)}`),
};
/**
 * Holds master and media playlists alike; each reader of HLS gets them all.
 */
const hlsTexts = {
  "a long line": (length: number) => `#EXTM3U\n#EXT-X-MEDIA:${fill("A", length)}`,
  "many open quotes": (length: number) => `#EXTM3U\n#EXT-X-MEDIA:${fill('A="', length)}`,
  "many segments": (length: number) => `#EXTM3U\n${numbered((number) => `#EXTINF:4,\n../${number}.ts\n`, length)}`,
  "many ranges and keys": (length: number) =>
    `#EXTM3U\n${numbered((number) => `#EXT-X-KEY:METHOD=AES-128,URI="${number}"\n#EXT-X-BYTERANGE:9\na.ts\n`, length)}`,
  "many qualities and sounds": (length: number) =>
    `#EXTM3U\n${numbered((number) => `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="${number}",URI="a${number}"\n#EXT-X-STREAM-INF:BANDWIDTH=${number},AUDIO="${number}"\n${number}\n`, length)}`,
};

const readers = [
  reader({
    name: "subtitles",
    longest: largestSubtitle,
    texts: {
      "ASS with many columns": (length) =>
        `[Events]\nFormat: ${fill("a,", length / 2)}start,end,style,text\n${fill(dialogue, length / 2)}`,
      "ASS with many columns of styles": (length) =>
        `[V4+ Styles]\nFormat: ${fill("a,", length / 2)}name,italic\n${fill("Style: a\n", length / 2)}`,
      "ASS with a long section": (length) => `[Events]\n[${fill("a", length / 2)}]\n${fill("Format: a\n", length / 2)}`,
      "ASS with many open braces": (length) => `[Events]\n${dialogue.trim()}${fill("{\\i1", length)}}`,
      "ASS with many braces": (length) => `[Events]\n${dialogue.trim()}${fill("{\\i1}{\\i0}", length)}`,
      "ASS with many lines": (length) => `[Events]\n${fill(dialogue, length)}`,
      "MicroDVD with many open braces": (length) => `{1}{2}${fill("{y:", length)}}`,
      "MicroDVD with many lines": (length) => fill("{1}{2}a|b\n", length),
      "a cue of many lines": (length) => fill("1 --> \n", length),
      "a cue of many spaces": (length) => `1\n00:01.000${fill(" ", length / 2)}-->${fill(" ", length / 2)}x\nYes`,
      "many cues": (length) => fill(cue, length),
    },
    read: (text: string) => parseSubtitles(text),
  }),
  reader({
    name: "files of subtitles",
    longest: largestSubtitle,
    texts: Object.fromEntries(
      ["00:00:00,000 ", " ", "\n", "{1}", "\0a"].map((piece) => [
        JSON.stringify(piece),
        (length: number) => Buffer.from(`00:00:00,000${fill(piece, length)}`),
      ]),
    ),
    // Being refused is a valid outcome for such bytes, so an exception ends the reading but not
    // the measurement.
    read(bytes: Buffer) {
      try {
        unpackSubtitleFile("film", bytes);
      } catch {
        // Refused, which has to be quick too
      }
    },
  }),
  reader({
    name: "text of a cue",
    longest: largestSubtitle,
    texts: Object.fromEntries(
      ["<", "<1:", "{\\", "{\\a}", "&", "&amp", "&#1", "<i>", "<rt>"].map((piece) => [
        piece,
        (length: number) => `${fill(piece, length)}\u2028`,
      ]),
    ),
    // The U+2028 at the end of each text is a line end for regular expressions, which a plain `.`
    // doesn't match. Patterns that run to the end of the text meet an obstacle there.
    read: (text: string) => plainCueText(text),
  }),
  reader({
    name: "names of tracks",
    longest: largestManifest,
    texts: {
      "many accents": (length) => `a${fill("\u0301", length)}`,
      "many open brackets": (length) => `English x${fill("(", length)}x`,
      "a file with a long word": (length) => `${fill("x", length)}.srt`,
    },
    // There are no tracks to compare with, so the length of the label is the one thing that grows.
    read: (label: string) => closestTrack([], { label }),
  }),
  reader({
    name: "names of files",
    longest: largestManifest,
    texts: { "many dots": (length) => `a${fill(".", length)}…mp4` },
    // The platform is given, so the result is the same on whatever system this runs.
    read: (name: string) => partsOfOutsideName(name, "win32"),
  }),
  reader({
    name: "lines of the engine script",
    longest: largestManifest,
    texts: { "many addresses": (length) => fill("http://", length) },
    read: (line: string) => withShownAddresses(line),
  }),
  reader({
    name: "subtitle inside a film",
    longest: largestSubtitle,
    texts: Object.fromEntries(
      ["{", "}", "}{", "{\\i1", "{\\i1}{\\b1}", "\\p", ",", "{\\i11111"].map((piece) => [
        piece,
        (length: number) => Buffer.from(`0,0,,,0,0,0,,${fill(piece, length)}`),
      ]),
    ),
    read: (data: Buffer) => textOfPacket("ass", data),
  }),
  reader({
    name: "joined subtitles",
    longest: largestSubtitle,
    texts: {
      "many clocks": (length) => ["WEBVTT\n", `WEBVTT\n${fill("X-TIMESTAMP-MAP=", length)}`],
      "many pieces": (length) => Array(Math.ceil(length / 40)).fill(`WEBVTT\n\n${cue}`),
      "a long word": (length) => [
        "WEBVTT\n\n",
        `WEBVTT\nX-TIMESTAMP-MAP=MPEGTS:900000,LOCAL:0\n\n${fill("a", length / 2)}${fill(" ", length / 2)}`,
      ],
    },
    read: (pieces: string[]) => joinSubtitles(pieces),
  }),
  reader({ name: "HLS", longest: largestManifest, texts: hlsTexts, read: (text: string) => readHls(text, address) }),
  reader({
    name: "HLS for receivers",
    longest: largestManifest,
    texts: hlsTexts,
    // Both functions get every text, also the kind that isn't meant for them, and their times add
    // up with that of `readHls`.
    read(text: string) {
      mediaForReceiver(text, address, "");
      const choice = { audioId: "a", subtitleId: "a", hidesSubtitles: false };
      masterForReceiver(text, readHls(text, address), choice, (url) => url);
    },
  }),
  reader({
    name: "HLS for the converter",
    longest: largestManifest,
    texts: hlsTexts,
    read: (text: string) => playlistForConverter(text),
  }),
  reader({
    name: "DASH",
    longest: largestManifest,
    texts: dashTexts,
    read: (text: string) => parseDashManifest(text, address),
  }),
  reader({
    name: "DASH for downloads",
    longest: largestManifest,
    texts: dashTexts,
    // Asks for the base address of each representation as well, since a long chain of addresses
    // could cost its length once for each of them.
    read: (text: string) =>
      readDash(text, address).periods.map(({ sets }) =>
        sets.map(({ representations }) => representations.map(dashBaseUrl)),
      ),
  }),
  reader({
    name: "DASH for receivers",
    longest: largestManifest,
    texts: dashTexts,
    read: (text: string) => manifestForReceiver(text, address, (url) => url),
  }),
  reader({
    name: "DASH for the converter",
    longest: largestManifest,
    texts: dashTexts,
    read: (text: string) => playlistForConverter(text),
  }),
  reader({
    name: "torrents",
    longest: 32 * 1024 * 1024,
    texts: {
      "many folders in each other": (length) => torrentOf([Array(Math.ceil(length / 3)).fill("a")]),
      "many deep files": (length) =>
        torrentOf(Array.from({ length: length / 300 }, (_, number) => [`${number}`, ...Array(90).fill("a")])),
      "many files below a long name": (length) =>
        torrentOf(Array(Math.ceil(length / 50)).fill(["a"]), fill("a/", length / 2)),
      "many files of one name": (length) => torrentOf(Array(Math.ceil(length / 30)).fill(["a.mkv"])),
      "many trackers": (length) => Buffer.from(`d13:announce-listl${fill("l8:udp://a/e", length)}e4:infod${oneFile}ee`),
    },
    // `findInfoSpan` stands outside the `try`: if it threw, the whole measurement would stop. The
    // parsing after it may refuse the bytes.
    async read(bytes: Buffer) {
      findInfoSpan(bytes);
      try {
        readContents(await parseTorrentBytes(bytes));
      } catch {
        // Refused, which has to be quick too
      }
    },
  }),
  reader({
    name: "descriptions of devices",
    longest: 1024 * 1024,
    texts: {
      "many services": (length) => device(fill(service, length)),
      "many services below a long address": (length) =>
        `<root><URLBase>https://site.example/${fill("a", length / 2)}/</URLBase>${device(fill(service, length / 2)).slice(6)}`,
      "many devices": (length) => device(fill("<device><deviceType>a</deviceType></device>", length)),
    },
    // For the text with a long address, `slice(6)` removes the `<root>` that `device` writes,
    // because that text opens the element itself to put `URLBase` first.
    read: (text: string) => readRendererDescription(text, new URL(address)),
  }),
  reader({
    name: "property lists of devices",
    longest: 256 * 1024,
    texts: {
      "many values": (length) => createPropertyList({ a: Array.from({ length: length / 8 }, (_, number) => number) }),
    },
    read: (bytes: Buffer) => readPropertyList(bytes),
  }),
  reader({
    name: "lists of ZIP archives",
    longest: 6_000_000,
    texts: {
      "many entries": (length) =>
        zipSync(
          Object.fromEntries(Array.from({ length: length / 100 }, (_, number) => [`${number}`, new Uint8Array()])),
        ),
    },
    // Spreading takes every entry, so the work is done within the measured time even if the
    // entries are produced one by one.
    read: (bytes: Uint8Array) => [...readZipEntries(bytes)],
  }),
  reader({
    name: "titles of episodes",
    longest: 1024 * 1024,
    texts: {
      ...Object.fromEntries(
        [" ", "-", " -", "capitulo ", "episodio"].map((piece) => [
          JSON.stringify(piece),
          (length: number) => `a${fill(piece, length)}a`,
        ]),
      ),
      "a long number": (length) => `a episodio ${fill("0", length)}\na`,
    },
    read: (title: string) =>
      seriesItemFromDetailsUrl(
        ItemBox.make({
          id: "a",
          title,
          type: "episode",
          updatedAt: 0,
          idSite: "a",
          idProvPairsSlug: "{}",
          dataExtra: new Map([["detailsUrl", "/a"]]),
        }),
      ),
  }),
  reader({
    name: "ratings on pages",
    longest: 4 * 1024 * 1024,
    texts: Object.fromEntries(
      [
        "<",
        "<script>",
        '<a itemprop="a" content="',
        "<a itemprop=",
        '<script type="application/ld+json">{}</script>',
      ].map((piece) => [piece, (length: number) => fill(piece, length)]),
    ),
    read: (text: string) => ratingOnPage(text),
  }),
];

/**
 * The inside of a torrent's `info` dictionary for a single file of one byte, with one hash of 20
 * bytes. It has no `d` and `e` around it; the text that uses it adds them.
 */
const oneFile = "6:lengthi1e4:name1:a12:piece lengthi16384e6:pieces20:aaaaaaaaaaaaaaaaaaaa";

/**
 * Builds a torrent by hand in bencoding, where a text is its length, a colon and itself: "a.mkv"
 * becomes `5:a.mkv`. The length is counted in characters, so paths and names have to be ASCII.
 */
function torrentOf(paths: readonly (readonly string[])[], name = "a"): Buffer {
  const text = (value: string) => `${value.length}:${value}`;
  const files = paths.map((path) => `d6:lengthi1e4:pathl${path.map(text).join("")}ee`).join("");
  // Each file has one byte, so the number of files is the total size. 40,000 files fill 3 pieces
  // of 16,384 bytes and need 3 × 20 = 60 characters of hashes.
  const pieces = "a".repeat(20 * Math.ceil(paths.length / 16384));
  return Buffer.from(`d4:infod5:filesl${files}e4:name${text(name)}12:piece lengthi16384e6:pieces${text(pieces)}ee`);
}

/** Four times the text may take at most six times as long, whatever it holds. */
export async function run(): Promise<Measurement[]> {
  // If the worst keeps the limit, all others do too, so one row is enough.
  const [worst] = await measureAll();
  return [{ name: `a text of a stranger that is ${times} times as long`, limit: mostGrowth, ...worst! }];
}

/** The worst first. */
async function measureAll(): Promise<Growth[]> {
  // One entry for each reader and kind of text. The joined name is the key in `found`, so two of
  // the same name would hide each other.
  const all = readers.flatMap(({ name, texts, longest, read }) =>
    Object.entries(texts).map(([kind, textOf]) => ({
      name: `${name}, ${kind}`,
      // The texts are made when the entry's turn comes, not all at once in advance.
      measure: () => growth(textOf, longest, read),
    })),
  );
  const found = new Map<string, Growth>();
  // Other load on the machine makes a good reader look bad for some seconds, but hardly ever a bad one good
  for (let look = 0; look < mostLooks; look++) {
    for (const { name, measure } of all) {
      // In the first look nothing is found yet, so the infinite ratio lets every entry be
      // measured. Later looks repeat those above the limit: after 6.4 and then 5.1, an entry is
      // left alone in the third.
      if ((found.get(name)?.ratio ?? Number.POSITIVE_INFINITY) <= mostGrowth) continue;
      const { ratio, detail } = await measure();
      // The newest result replaces the older one, even if it is worse.
      found.set(name, { ratio, detail: `${name}: ${detail}` });
    }
  }
  return [...found.values()].sort((a, b) => b.ratio - a.ratio);
}

type Growth = Pick<Measurement, "ratio" | "detail">;

/**
 * Chooses a length and a number of rounds at which the short text takes at least `leastMs`, then
 * measures the growth from there. A ratio above the limit has to show at a second length as well,
 * and the lower of the two counts.
 */
async function growth(
  textOf: (length: number) => unknown,
  longest: number,
  read: (text: unknown) => unknown,
): Promise<Growth> {
  let length = firstLength;
  let short = textOf(length);
  // What is read at once is read again and again
  let rounds = 1;
  // The best of three, so that one disturbed reading doesn't make a text look long enough.
  while ((await bestOf(3, () => timeOf(short, read, rounds))) < leastMs) {
    // The length doubles as long as four times the new one still fits both limits; after that the
    // rounds double instead. With a limit of 1 MB the short text reaches 256 KB at most, and the
    // long one 1 MB.
    if (length * 2 * times > Math.min(longest, longestText)) rounds *= 2;
    else short = textOf((length *= 2));
  }
  const step = await growthFrom(length, rounds, textOf, read);
  if (step.ratio <= mostGrowth) return step;
  // Memory costs more from some length on, but only once: what grows too fast does so at the next step too
  const hasNext = length * times * times <= longest;
  // Goes one step up if the reader accepts a text 16 times as long, otherwise one step down. From
  // 256 KB and a limit of 6,000,000 it compares 1 MB with 4 MB; with a limit of 1 MB it compares
  // 64 KB with 256 KB. The rounds change the other way, so that about as much is read as before.
  const other = hasNext
    ? await growthFrom(length * times, Math.ceil(rounds / times), textOf, read)
    : await growthFrom(length / times, rounds * times, textOf, read);
  return other.ratio < step.ratio ? other : step;
}

/** `rounds`: how often the text of four times the length is read. */
async function growthFrom(
  length: number,
  rounds: number,
  textOf: (length: number) => unknown,
  read: (text: unknown) => unknown,
): Promise<Growth> {
  // Both texts exist before the clock starts, so making them isn't measured.
  const [short, long] = [textOf(length), textOf(length * times)];
  let [shortMs, longMs] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let run = 0; run < runs; run++) {
    // As much text on both sides, so that both pay for the same memory
    shortMs = Math.min(shortMs, (await timeOf(short, read, rounds * times)) / times);
    // With 2 rounds the long text is read twice and the short one 8 times, whose time is then
    // divided by 4. Both numbers thus stand for 2 readings, and a linear reader gives a ratio near
    // 4.
    longMs = Math.min(longMs, await timeOf(long, read, rounds));
    // `longMs` is the least so far, so this can happen after the first run alone: once a run stays
    // below the limit, the minimum does too.
    if (longMs > plentyMs) break;
  }
  const readings = rounds > 1 ? ` for ${rounds} readings` : "";
  const detail = `${shortMs.toFixed(0)} and ${longMs.toFixed(0)} ms${readings} from ${length / 1024} KB on`;
  // 20 ms and 80 ms give 4, which passes; 20 ms and 320 ms give 16, the mark of quadratic work.
  return { ratio: longMs / shortMs, detail };
}

/**
 * Takes the least and not the median, because a disturbance can add time but hardly take any away.
 */
async function bestOf(count: number, measure: () => Promise<number>): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let run = 0; run < count; run++) best = Math.min(best, await measure());
  return best;
}

async function timeOf(text: unknown, read: (text: unknown) => unknown, rounds: number): Promise<number> {
  // That of the processor: what else runs on the machine doesn't count
  const start = process.cpuUsage();
  // One reading after the other; awaiting a plain value does no harm to readers that aren't
  // asynchronous.
  for (let round = 0; round < rounds; round++) await read(text);
  // Given the earlier reading, it returns the difference, for the whole process and in
  // microseconds: 30,000 of user and 2,000 of system time make 32 ms.
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}

// Run directly, it prints every pair with the worst on top, where `run` reports just one. The
// ratios are padded to six characters so that they line up.
if (import.meta.main)
  for (const { ratio, detail } of await measureAll()) console.log(ratio.toFixed(2).padStart(6), detail);
