/*
 * Exercises the launch request, the event decoding, the channel client and the turning of an
 * option into a data source, with services started afresh for each test. The launch tests go from
 * a data source through `buildLaunchRequest` to the map that crosses the channel. The event table
 * hands raw maps straight to the decoder, while the channel test puts a scripted player behind the
 * platform's channel, so that calls travel both ways through the client. The option test lets the
 * temporary file be written and reads it back from the test platform.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setOption, videoOptions } from "../../app/options/video_options.ts";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { emptyInfoMedia, type InfoMedia } from "../../content_engine/options/info_media.ts";
import { defaultBuffering } from "../../player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { createSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { channelNames } from "../../shared/channel_names.ts";
import { dataSourceForOption, writeOptionFile } from "./data_source_for_option.ts";
import { buildLaunchRequest, canPlayNatively, launchRequestToMap } from "./launch_request.ts";
import { listenToNativePlayer, minimizeNativePlayer, renewNativeSource } from "./native_player_client.ts";
import { decodeNativePlayerEvent, type NativePlayerEvent } from "./native_player_event.ts";

let services: RunningServices;
beforeEach(async () => {
  services = await startServices();
});
afterEach(() => services.close());

/**
 * The fraction in `startPositionMs` shows how the launch cuts it: 1500.9 must arrive as 1500,
 * where rounding would give 1501.
 */
const given = {
  title: "Órbita",
  accent: [0xffff0000, 0xff00ff00],
  background: false,
  startPositionMs: 1500.9,
  subtitleSize: null,
  subtitleColor: null,
  translateLanguages: ["es|Español"],
};

/**
 * `more` is spread last, so a test can replace even the type and the address.
 */
const sourceOf = (more: Partial<TarvixDataSource>) =>
  createDataSource({
    type: "network",
    url: "https://a.example/v.m3u8",
    bufferingConfiguration: defaultBuffering,
    ...more,
  });

test("a launch carries its keys in order, with what source and settings say", () => {
  setOption(videoOptions.defaultVideoScale, "cover");
  // The parameter hides the outer `given` inside this helper. It is spread last as well, which
  // lets the third subtitle turn `selectedByDefault` off.
  const subtitle = (given: Parameters<typeof createSubtitlesSource>[0]) =>
    createSubtitlesSource({ language: "es", selectedByDefault: true, ...given });
  // Two of the four subtitles reach the player. "Uno" skips its blank address and takes the next,
  // whose space becomes `%20`. "Dos" is of type memory but holds a path, so it goes as a file.
  // "Texto" holds the subtitle's text itself and "Ninguno" has the type none, so neither gives an
  // entry.
  const source = sourceOf({
    videoFormat: "hls",
    headers: new Map([["Referer", "https://a.example/"]]),
    drmConfiguration: { drmType: "widevine", licenseUrl: "https://l.example", headers: null },
    subtitles: [
      subtitle({ type: "file", name: "Uno", urls: [" ", "/subs/uno dos.srt"] }),
      subtitle({ type: "memory", name: "Texto", urls: ["1\n00:00"] }),
      subtitle({ type: "memory", name: "Dos", urls: ["/subs/dos.srt"], selectedByDefault: false }),
      subtitle({ type: "none", name: "Ninguno", urls: ["x"] }),
    ],
  });
  // A list of one source offers no choice: it comes out as `hasSources` false, an empty `sources`
  // and a `currentSource` of -1.
  const map = launchRequestToMap(buildLaunchRequest(source, { ...given, sources: ["only one"] }));
  // The entries are compared as a list because comparing two objects would ignore the order of
  // their keys.
  expect(Object.entries(map)).toEqual([
    ["uri", "https://a.example/v.m3u8"],
    ["title", "Órbita"],
    ["subtitle", null],
    ["headers", { Referer: "https://a.example/" }],
    ["formatHint", "hls"],
    ["startPositionMs", 1500],
    ["skipSsl", false],
    [
      "buffer",
      {
        minBufferMs: 25000,
        maxBufferMs: 60000,
        bufferForPlaybackMs: 1500,
        bufferForPlaybackAfterRebufferMs: 4000,
        maxBufferBytes: 134217728,
      },
    ],
    [
      "subtitles",
      [
        { uri: "file:///subs/uno%20dos.srt", language: "es", label: "Uno", mimeType: null, selectedByDefault: true },
        { uri: "file:///subs/dos.srt", language: "es", label: "Dos", mimeType: null, selectedByDefault: false },
      ],
    ],
    ["accent", given.accent],
    ["hasSources", false],
    ["hasEpisodes", false],
    ["hasPreviousEpisode", false],
    ["hasNextEpisode", false],
    ["sources", []],
    ["currentSource", -1],
    ["managed", false],
    ["subtitleSize", null],
    ["subtitleColor", null],
    ["translateLanguages", ["es|Español"]],
    ["torrent", false],
    ["hasTorrentFiles", false],
    ["artwork", null],
    ["background", false],
    ["drmLicenseUrl", "https://l.example"],
    ["drmHeaders", {}],
    ["scale", "cover"],
    ["volumeBoost", 1],
    ["quality", "auto"],
    ["preferredAudioLanguages", []],
    ["rememberAudio", false],
    ["embeddedSubtitles", true],
    ["adopt", false],
    [
      "memory",
      {
        ...{ type: "network", url: source.url, liveStream: false },
        ...{ memoryKey: null, titleKey: null, rememberAudio: false },
      },
    ],
  ]);
});

// An address is trimmed, and a file path is percent-encoded as UTF-8, so "í" becomes `%C3%AD`. An
// address that already has a scheme stays as written, capital letter included. The last three
// can't be played natively as they stand: a torrent's source, a blank address, and a DRM
// configuration whose licence address is blank.
test.each<[Partial<TarvixDataSource>, string, boolean]>([
  [{ type: "file", url: " /storage/x/mi película.mkv " }, "file:///storage/x/mi%20pel%C3%ADcula.mkv", true],
  [{ type: "file", url: "Content://x/1" }, "Content://x/1", true],
  [{ type: "torrent", url: "http://127.0.0.1/t" }, "http://127.0.0.1/t", false],
  [{ url: " " }, "", false],
  [{ drmConfiguration: { drmType: "widevine", licenseUrl: " ", headers: null } }, "https://a.example/v.m3u8", false],
])("the address of %j", (source, uri, isPlayable) => {
  expect(buildLaunchRequest(sourceOf(source), given).uri).toBe(uri);
  expect(canPlayNatively(sourceOf(source))).toBe(isPlayable);
});

// Absent numbers become 0 or null depending on the field, and fractions of a millisecond are cut.
// Only the boolean `true` switches buffering on, so the text "true" reads as false. A subtitle
// size keeps its fraction. A command without a name and an unknown type both give null.
test.each<[Record<string, unknown>, NativePlayerEvent | null]>([
  [
    { type: "progress", positionMs: 1500.7 },
    { type: "progress", position: 1500, duration: 0, buffered: 0 },
  ],
  [
    { type: "buffering", on: "true" },
    { type: "buffering", on: false },
  ],
  [
    { type: "error", code: 2005, name: "ERROR_CODE_IO", httpStatus: 404 },
    { type: "error", code: 2005, name: "ERROR_CODE_IO", message: "", httpStatus: 404 },
  ],
  [
    { type: "command", name: "pickSource", index: 2 },
    { type: "command", name: "pickSource", index: 2, language: null, label: null, content: null },
  ],
  [{ type: "command" }, null],
  [
    { type: "subtitleStyle", size: 24.5 },
    { type: "subtitleStyle", size: 24.5, color: null },
  ],
  [{ type: "closed" }, { type: "closed", position: 0, duration: 0 }],
  [{ type: "unheard" }, null],
])("the event %j", (map, event) => expect(decodeNativePlayerEvent(map)).toEqual(event));

test("an event that can't be read is refused, and the channel goes on; odd answers count as failures", async () => {
  // The channel functions look into this record at each call, so changing a field later changes
  // the next answer.
  const answers: Record<string, unknown> = { minimize: null, renew: "incompatible: another length" };
  const player = services.device.platform.addPageChannel(channelNames.nativePlayer, {
    minimize: () => answers.minimize,
    renew: () => answers.renew,
  } as never);
  const heard = vi.fn();
  // Listening also installs the client's event handler, so it has to come before the player's
  // first call.
  const stop = listenToNativePlayer(heard);
  // The number came as text. The decoder throws, the sender gets the failure with the key's name
  // in it, and the listener hears nothing.
  await expect(player.call("event", { type: "progress", positionMs: "1" } as never)).rejects.toThrow("positionMs");
  // A message that is no map is answered with null like any other, but reaches no listener. The
  // "ended" after it shows that the earlier refusal didn't break the handler.
  expect([await player.call("event", "no map" as never), await player.call("event", { type: "ended" })]).toEqual([
    null,
    null,
  ]);
  expect(heard.mock.calls).toEqual([[{ type: "ended" }]]);
  stop();

  // The player answered null, and anything but `true` means that no mini window shows.
  expect(await minimizeNativePlayer()).toBe(false);
  // What follows the colon is detail and is dropped. The word before it must match exactly:
  // "Applied" with a capital counts as "failed" below.
  expect(await renewNativeSource("https://b.example", new Map())).toBe("incompatible");
  answers.renew = "Applied";
  expect(await renewNativeSource("https://b.example", new Map())).toBe("failed");
});

test("an option's content becomes a file that never leaves its folder; on a TV there is no notice", async () => {
  const convert = (option: Partial<InfoMedia>, isTv = false) =>
    dataSourceForOption(
      { ...emptyInfoMedia, ...option },
      { isTv, qualityFirst: "auto", writeTempFile: writeOptionFile },
    );
  const { files, directories } = services.device.platform;

  // The extension comes from the option and could climb out of the folder. "../../x" is not used,
  // and the file gets the ending "temp" instead. The content is trimmed before it is written.
  const file = await convert({ sourceType: "file", url: " #EXTM3U ", videoExtension: "../../x" });
  expect(file.url).toBe(`${directories.documents}/Lumora/_tempFile.temp`);
  expect(await files.readText(file.url)).toBe("#EXTM3U");

  // For a memory source the address keeps its spaces, while the bytes are made from the trimmed
  // text. The second argument makes this the TV case, hence no notification.
  const memory = await convert({ sourceType: "memory", url: " text " }, true);
  expect([memory.url, new TextDecoder().decode(memory.bytes!)]).toEqual([" text ", "text"]);
  expect(memory.notificationConfiguration).toMatchObject({ showNotification: false, imageUrl: null });

  // With nothing set but the address, the result is a network source with no volume boost of its
  // own and no torrent file chosen, which is the index -1.
  const plain = await convert({ url: "https://a.example/v.mp4" });
  expect([plain.type, plain.volumeBoost, plain.torrentConfiguration.fileIndex]).toEqual(["network", null, -1]);
});
