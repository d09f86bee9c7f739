/*
 * Pins down the text and the order of the options that the engine starts with and that a medium is
 * opened with. The cases call the real builders with a source or a subtitle look and a made-up
 * screen, then compare the whole result, so an added, dropped or reordered option fails a case.
 */
import { expect, test } from "vitest";
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import { type DataSource, fileSource, networkSource } from "../engine_source.ts";
import { engineOptions } from "./engine_options.ts";
import { mediaOptions } from "./media_options.ts";

/**
 * Both sides lie between two standard widths, so the phone cases show the rounding up: 1080 to
 * 1280 and 2400 to 2560.
 */
const phone = { width: 1080, height: 2400, scale: 2.75 };
/**
 * It lies, so its case expects 2560x1280, where the live stream without known sizes gets 2560 both
 * ways.
 */
const film = { width: 1920, height: 1080, bitrate: null };
const hls = (more: Partial<DataSource> = {}) => ({ ...networkSource("https://a.test/x.M3U8?k=1"), ...more });

test.each<[string, DataSource, typeof phone | null, string]>([
  [
    "a stream",
    hls({ skipSsl: true }),
    null,
    ":demux=adaptive :tarvix-http-proxy=hls :tarvix-http-proxy-skip-ssl=true :network-caching=25000 " +
      ":adaptive-logic=nearoptimal :adaptive-maxwidth=1920 :adaptive-maxheight=1080 :adaptive-maxbuffer=60000 :http-reconnect=true",
  ],
  [
    "a live stream on a phone",
    hls({ liveStream: true }),
    phone,
    ":demux=adaptive :tarvix-http-proxy=hls :live-caching=25000 " +
      ":adaptive-logic=nearoptimal :adaptive-maxwidth=2560 :adaptive-maxheight=2560 :adaptive-maxbuffer=60000 :http-reconnect=true",
  ],
  [
    "a DASH film of a known shape on a phone",
    networkSource("https://a.test/x", { videoExtension: " .MPD", trackParameters: [film] }),
    phone,
    ":demux=adaptive :network-caching=25000 " +
      ":adaptive-logic=nearoptimal :adaptive-maxwidth=2560 :adaptive-maxheight=1280 :adaptive-maxbuffer=60000 :http-reconnect=true",
  ],
  [
    "a torrent",
    networkSource("http://x/1", { localStream: true }),
    phone,
    ":network-caching=2000 :http-reconnect=true",
  ],
  ["a file", fileSource("/films/a.mkv"), phone, ":file-caching=25000 :http-reconnect=true"],
])("%s is opened with its options in their order", (_, source, display, options) => {
  expect(mediaOptions(source, defaultBuffering, display).join(" ")).toBe(options);
});

// 20 * 2.75 gives 55. 60 is cut to 48 and the scale 5 to 4, which gives 192. 5 is raised to 10 and
// stays so without a screen. The colours lose their alpha byte: 0x80000001 becomes 1.
test.each([
  [20, 0xffffffff, phone, 55, 16777215],
  [60, 0x80000001, { ...phone, scale: 5 }, 192, 1],
  [5, 0xff00ff00, null, 10, 65280],
])("subtitles of size %s and colour %s", (size, color, display, pixels, rgb) => {
  const options = [`--freetype-fontsize=${pixels}`, `--freetype-color=${rgb}`, "--quiet"];
  expect(engineOptions(size, color, display)).toEqual(options);
});
