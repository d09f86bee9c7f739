/*
 * Plays HLS and DASH streams in a real page and checks which subtitle lines, sounds and qualities
 * come out. A server on a free local port answers from a shared map of texts: a test puts a
 * playlist or manifest there, opens it by name, and then works inside the page through the global
 * `reading`. The pieces of picture and sound come from the sample server, so the texts are
 * rewritten to point to it. One page serves all the tests, and the reading is ended after each, so
 * a test has to open a stream of its own first.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, inject, test } from "vitest";
import { startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const subtitlePage: typeof import("../pages/subtitle_page.tsx");
declare global {
  var reading: InstanceType<typeof subtitlePage.Reading>;
}

const sample = `${new URL(String(inject("sampleSettings").engineUrl)).origin}/media/adaptive`;
/**
 * Keyed by path without the leading slash. Entries stay from one test to the next, so a name used
 * twice replaces the earlier text.
 */
const lists = new Map<string, string>();
const origin = createServer(({ url }, response) => {
  // The query is cut off before the lookup, so `/sounds.mpd?new` finds `sounds.mpd` and one text
  // can be opened under several addresses.
  const list = lists.get(url!.split("?")[0]!.slice(1));
  response.writeHead(list === undefined ? 404 : 200).end(list);
});
let site: string;
let page: Page;

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which can be read only once listening has begun.
  await new Promise<void>((resolve) => void origin.listen(0, "127.0.0.1", resolve));
  site = `http://127.0.0.1:${(origin.address() as AddressInfo).port}`;
  const script = await buildPageScript("subtitle_page.tsx", "subtitlePage");
  ({ page } = await startApp({ locale: "en-US" }));
  await page.evaluate(script);
  await page.evaluate(() => subtitlePage.connect());
  // Counts as a user gesture, without which a browser may refuse to start playing with sound.
  await page.mouse.click(2, 2);
});
afterEach(() => page.evaluate(() => reading.end()));
afterAll(() => void origin.close());

/**
 * The reading is kept in a global of the page because each `evaluate` runs a function of its own,
 * which could not reach it otherwise.
 */
const open = (name: string) =>
  page.evaluate(async (url) => {
    globalThis.reading = new subtitlePage.Reading(url);
    await reading.begun();
  }, `${site}/${name}`);

/** The playlist of the sample's stream that is called so, as long as so many of its pieces. */
async function shortened(name: string, pieces: number): Promise<string> {
  const lines = (await (await fetch(`${sample}/${name}`)).text()).split("\n");
  // Collects the places of the `#EXTINF` lines and takes the one after the wanted pieces: for 3
  // that is the fourth, and cutting before it leaves exactly three. The playlist has to hold more
  // pieces than are asked for.
  const end = lines.flatMap((line, place) => (line.startsWith("#EXTINF") ? [place] : []))[pieces]!;
  // The end tag tells the player that nothing follows, which makes the cut playlist a complete
  // stream.
  const whole = [...lines.slice(0, end), "#EXT-X-ENDLIST", ""].join("\n");
  const inWeb = (address: string) => new URL(address, `${sample}/${name}`).href;
  // Relative addresses would lead to the local server, which has no media. The first pattern takes
  // the lines that are addresses themselves, the second those inside the `URI` of a tag.
  return whole.replace(/^[^#\s].*$/gm, inWeb).replace(/(?<=URI=")[^"]+/g, inWeb);
}

test("a subtitle document shows each line in its own time, and the parts of a line that have one", async () => {
  // Times count from the element around: "Three" shows from 5 to 7 s, "four" from 7 to 9 s, and
  // "Five" from 10 to 12 s, because its `div` begins at 9 s.
  lists.set(
    "lines.ttml",
    `<tt xmlns="http://www.w3.org/ns/ttml"><body><div>
      <p begin="1s" end="3s">One<br/>two</p>
      <p begin="5s" end="9s"><span begin="0s" end="2s">Three</span> <span begin="2s" end="4s">four</span></p>
    </div><div begin="9s"><p begin="1s" end="3s">Five</p></div></body></tt>`,
  );
  const manifest = await (await fetch(`${sample}/manifest.mpd`)).text();
  const text = `<AdaptationSet contentType="text" mimeType="application/ttml+xml" lang="en"><Representation id="t" bandwidth="300"><BaseURL>${site}/lines.ttml</BaseURL></Representation></AdaptationSet>`;
  // With the sample's own texts gone, the added one is the first that is offered. The dot doesn't
  // match a line break, so a set has to stand on one line to be found.
  const withoutText = manifest.replace(/<AdaptationSet contentType="text".*?<\/AdaptationSet>/g, "");
  const based = withoutText.replace("<Period", `<BaseURL>${sample}/</BaseURL><Period`);
  lists.set("document.mpd", based.replace("</Period>", `${text}</Period>`));
  await open("document.mpd");
  const shown = await page.evaluate(async () => {
    await reading.choose((await reading.embedded())[0]!);
    const lines = [];
    // Each pair is a time in milliseconds and the number of lines due then; 4000 lies in the gap
    // between the first paragraph and the second.
    for (const [at, count] of [
      [2000, 1],
      [4000, 0],
      [6000, 1],
      [8000, 1],
      [11000, 1],
    ] as const)
      lines.push((await reading.shownAt(at, count)).lines);
    return lines;
  });
  expect(shown).toEqual([["One\ntwo"], [], ["Three"], ["four"], ["Five"]]);
});

test("a subtitle that is chosen when the whole stream is there still shows", async () => {
  // The pieces together have to reach past 11.5 s, or the wait for the buffer below would not end.
  const pieces = 3;
  for (const name of ["video-240/index.m3u8", "audio-es/index.m3u8"]) lists.set(name, await shortened(name, pieces));
  // The map sets the cue's own clock level with that of the stream, so the cue shows from 1 to 11
  // s, around the 5 s looked at below. Of the ruby text only the base is expected, without the
  // reading in `rt` and the brackets in `rp`.
  const cue =
    "WEBVTT\nX-TIMESTAMP-MAP=LOCAL:00:00:00.000,MPEGTS:0\n\n00:01.000 --> 00:11.000\nHere <ruby>it<rp>(</rp><rt>eet</rt><rp>)</rp></ruby> is\n";
  lists.set("line.vtt", cue);
  lists.set("text.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:12\n#EXTINF:12,\nline.vtt\n#EXT-X-ENDLIST\n");
  lists.set(
    "short.m3u8",
    `#EXTM3U
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Español",LANGUAGE="es",DEFAULT=YES,URI="audio-es/index.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="t",NAME="English",LANGUAGE="en",URI="text.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=480000,RESOLUTION=426x240,CODECS="avc1.640015,mp4a.40.2",AUDIO="a",SUBTITLES="t"
video-240/index.m3u8
`,
  );
  await open("short.m3u8");
  const shown = await page.evaluate(async () => {
    const { video } = reading;
    // Choosing earlier would let the subtitle load along with the pieces, which is the easier case
    // and not the one under test.
    while (video.buffered.length === 0 || video.buffered.end(0) < 11.5) await new Promise((r) => setTimeout(r, 100));
    await reading.choose((await reading.embedded())[0]!);
    return reading.shownAt(5000, 1);
  });
  expect(shown.lines).toEqual(["Here it is"]);
});

test("a stream with the same sounds for each quality offers each once, and keeps the picture when another is chosen", async () => {
  // The query makes the addresses of the two groups differ although the sounds are the same. Two
  // languages in two groups give four entries, of which two are to be offered.
  const sounds = (group: string) =>
    ["es", "en"].map(
      (language) =>
        `#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="${group}",NAME="${language}",LANGUAGE="${language}",URI="${sample}/audio-${language}/index.m3u8?${group}"`,
    );
  const pictures = [
    ["low", "426x240", "avc1.640015", 480_000],
    ["high", "1280x720", "avc1.64001f", 1_300_000],
  ].map(([group, size, codec, rate]) => {
    const about = `BANDWIDTH=${rate},RESOLUTION=${size},CODECS="${codec},mp4a.40.2",AUDIO="${group}"`;
    return `#EXT-X-STREAM-INF:${about}\n${sample}/video-${`${size}`.split("x")[1]}/index.m3u8`;
  });
  lists.set("groups.m3u8", ["#EXTM3U", ...sounds("low"), ...sounds("high"), ...pictures, ""].join("\n"));
  await open("groups.m3u8");
  const seen = await page.evaluate(async () => {
    const { controller, video } = reading;
    const player = controller.state.videoController.value!;
    // Gives back the last height even when the 20 s are over, so a failure shows up as a wrong
    // number in the comparison.
    const heights = async (wanted: number) => {
      const until = performance.now() + 20_000;
      while (video.videoHeight !== wanted && performance.now() < until) await new Promise((r) => setTimeout(r, 100));
      return video.videoHeight;
    };
    const before = await heights(720);
    const offered = controller.state.manifestAudioTracks.value!;
    await controller.selectAudioTrack(offered[1]!);
    await reading.perceive(4);
    // Read without waiting: a wait for 720 would also pass if the picture had dropped and come
    // back.
    const after = video.videoHeight;
    const low = controller.state.qualityTracks.value.find(({ height }) => height === 240)!;
    await controller.setVideoTrack(low);
    const limited = await heights(240);
    // Asked after the quality has moved from the group `high` to `low`, so it also shows that the
    // chosen language outlives that move.
    const sounds = await player.ask((platform, texture) => platform.getAudioTracks(texture));
    return { before, after, limited, labels: offered.map(({ label }) => label), sounds };
  });
  expect(seen).toMatchObject({
    ...{ before: 720, after: 720, limited: 240, labels: ["es", "en"] },
    sounds: [
      { label: "es", selected: false },
      { label: "en", selected: true },
    ],
  });
});

test("the quality that is chosen in a DASH stream is the one that plays", async () => {
  const manifest = await (await fetch(`${sample}/manifest.mpd`)).text();
  // `$&` puts the matched `<Period` back behind the inserted address.
  lists.set("qualities.mpd", manifest.replace("<Period", `<BaseURL>${sample}/</BaseURL>$&`));
  await open("qualities.mpd");
  // Two heights in turn, since a single one might be what the player picks by itself.
  for (const height of [240, 480]) {
    await page.evaluate(async (wanted) => {
      // `setVideoTrack` is called apart from its controller here, so it has to work without
      // `this`.
      const { state, setVideoTrack } = reading.controller;
      await setVideoTrack(state.qualityTracks.value.find(({ height }) => height === wanted)!);
    }, height);
    await expect.poll(() => page.evaluate(() => reading.video.videoHeight)).toBe(height);
  }
});

test("of two sounds of a DASH stream that are called alike, the one that is chosen plays, also when the stream is opened again", async () => {
  const manifest = await (await fetch(`${sample}/manifest.mpd`)).text();
  // Without labels, the Spanish set and its copy have the same language and no name to tell them
  // apart.
  const based = manifest.replace("<Period", `<BaseURL>${sample}/</BaseURL>$&`).replace(/<Label>[^<]*<\/Label>/g, "");
  const [spanish] = /<AdaptationSet contentType="audio".*?<\/AdaptationSet>/.exec(based)!;
  const channels = `<AudioChannelConfiguration schemeIdUri="urn:mpeg:dash:23003:3:audio_channel_configuration:2011" value="6"/>`;
  // The copy needs an id of its own; besides that, only the channel configuration differs.
  const surround = spanish.replace('id="a-es"', 'id="a-es-6"').replace("<SegmentTemplate", `${channels}$&`);
  // The copy stands right behind its twin, which makes it number 1 in the list, the one chosen
  // below.
  lists.set("sounds.mpd", based.replace(spanish, spanish + surround));
  await open("sounds.mpd");
  const chosen = await page.evaluate(async (newAddress) => {
    const { controller } = reading;
    const player = controller.state.videoController.value!;
    const playing = async () => {
      // Qualities go on changing, but not the sound
      await reading.perceive(4);
      const sounds = await player.ask((platform, texture) => platform.getAudioTracks(texture));
      return sounds!.map(({ language, selected }) => [language, selected]);
    };
    await controller.selectAudioTrack(controller.state.manifestAudioTracks.value![1]!);
    const first = await playing();
    const renewal = await controller.renewDataSource(newAddress, new Map());
    // The fields are worked out in order, and the renewal is already awaited, so `last` describes
    // the stream that was opened again.
    return { first, renewal, last: await playing() };
  }, `${site}/sounds.mpd?new`);
  const second = [
    ["es", false],
    ["es", true],
    ["en", false],
  ];
  expect(chosen).toEqual({ first: second, renewal: "applied", last: second });
});
