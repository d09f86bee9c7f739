/*
 * Checks the media helpers against tables of addresses and options: which text becomes a castable
 * address, which MIME type and gateway choice follow from an option, and which subtitles are kept.
 * The platform is set before the tests run, with a Spanish locale, because expected labels such as
 * "Subtítulo 3" depend on it.
 */
import { expect, test } from "vitest";
import { emptyInfoMedia, type InfoMedia } from "../../content_engine/options/info_media.ts";
import { setPlatform } from "../../platform/index.ts";
import { defaultBuffering } from "../../player_kit/sources/buffering.ts";
import { networkDataSource } from "../../player_kit/sources/data_source.ts";
import { parseMediaUri } from "./media_uri.ts";
import { isHlsRequest, mimeTypeForDataSource, mimeTypeForOption } from "./mime_types.ts";
import { buildCastRequest, castHttpModeFrom } from "./option_request.ts";
import { castSubtitlesFromOption, subtitleFormatOf, subtitleLanguageCode } from "./subtitle_tracks.ts";

setPlatform({ device: { locale: "es-ES" } } as never);

// A drive letter has to be matched before parsing: "d:/a.mkv" would otherwise parse as an address
// with the scheme "d:" and be refused. In a path, "#" must become %23, or the rest would be read
// as a fragment.
test.each([
  ["C:\\Films\\a b.mkv", "file:///C:/Films/a%20b.mkv"],
  ["d:/a.mkv", "file:///d:/a.mkv"],
  ["/films/a#1.mkv", "file:///films/a%231.mkv"],
  ["content://lumora/1", "content://lumora/1"],
  ["https://a.b/c?d", "https://a.b/c?d"],
  ["ftp://a.b/c", undefined],
])("%s is cast as %s", (text, expected) => expect(parseMediaUri(text)?.href).toBe(expected));

const optionWith = (changes: Partial<InfoMedia>): InfoMedia => ({ ...emptyInfoMedia, title: "Film", ...changes });

// The last column tells whether the gateway is forced. The parts of 64 and 63 letters lie on both
// sides of the length from which a path part counts as a signature, and "EXPIRES" shows that
// parameter names match in any case. A castProxy of false wins over the rule that sends playlists
// through the gateway.
test.each<[string, Partial<InfoMedia>, string, boolean]>([
  ["a playlist served as text", { url: "https://a.b/list.TXT?x" }, "application/vnd.apple.mpegurl", true],
  ["a format that is told", { url: "https://a.b/c", videoFormat: "dash" }, "application/dash+xml", false],
  ["an extension that is told", { url: "https://a.b/c", videoExtension: "MKV" }, "video/x-matroska", false],
  ["nothing that tells", { url: "https://a.b/c.avi" }, "video/mp4", false],
  ["an address that expires", { url: "https://a.b/c.mp4?EXPIRES=1" }, "video/mp4", true],
  ["a long part of an address", { url: `https://a.b/${"x".repeat(64)}/c.mp4` }, "video/mp4", true],
  ["a part that is not so long", { url: `https://a.b/${"x".repeat(63)}/c.mp4` }, "video/mp4", false],
  [
    "what the option says itself",
    { url: "https://a.b/c.m3u8", castProxy: false },
    "application/vnd.apple.mpegurl",
    false,
  ],
])("%s", (_, changes, mimeType, forceGateway) => {
  const option = optionWith(changes);
  expect(mimeTypeForOption(option)).toBe(mimeType);
  const request = buildCastRequest(option, 0, "film");
  expect([request.forceGateway, isHlsRequest(request)]).toEqual([forceGateway, mimeType.includes("mpegurl")]);
});

test("where a source lies decides how it is cast", () => {
  const of = (url: string) => {
    const { kind, url: address, localPath, forceGateway, mediaId } = buildCastRequest(optionWith({ url }), 5, null);
    return [kind, address, localPath, forceGateway, mediaId.startsWith("cast-unknown-")];
  };
  expect(of("/films/a b.mkv")).toEqual(["localFile", null, "/films/a b.mkv", false, true]);
  expect(of("http://localhost:8080/a")).toEqual(["torrent", "http://localhost:8080/a", null, false, true]);
  // The same local server as above, but a playlist is not plain, so the kind is "remote"; the
  // gateway is forced because the address is served on this device.
  expect(of("http://localhost:8080/a.m3u8")).toEqual(["remote", "http://localhost:8080/a.m3u8", null, true, true]);
  const source = (url: string) => mimeTypeForDataSource(networkDataSource(url, defaultBuffering));
  expect(["https://a.b/c.mp3?x", "https://a.b/c.txt", "https://a.b/c"].map(source)).toEqual([
    "audio/mpeg",
    "application/vnd.apple.mpegurl",
    "video/mp4",
  ]);
  expect([" Chrome_Mobile", "chrome", "safari", null].map(castHttpModeFrom)).toEqual([
    "chromeMobile",
    "chrome",
    "auto",
    "auto",
  ]);
});

test("subtitles that can't be fetched are left out, and the others keep their number", () => {
  const subtitles = [
    { file: "https://a.b/1.srt", label: "Inglés" },
    { file: "ftp://a.b/2.srt" },
    { file: "https://a.b/3.ass?x", lang: "fr" },
    "4",
    { file: "relative.vtt" },
  ];
  // The ftp address, the bare string and the relative name drop out. The third entry is still
  // called 3, and the first is the default by its position alone. Its language comes from the
  // label, as none is given.
  expect(castSubtitlesFromOption(optionWith({ subtitles }))).toEqual([
    { url: "https://a.b/1.srt", label: "Inglés", language: "en", mimeType: "application/x-subrip", isDefault: true },
    { url: "https://a.b/3.ass?x", label: "Subtítulo 3", language: "fr", mimeType: "text/x-ssa", isDefault: false },
  ]);
  expect([subtitleLanguageCode("es-419", null), subtitleLanguageCode("", "Anglais")]).toEqual(["es-419", "und"]);
  expect([subtitleFormatOf("https://a.b/c.ASS?x#y"), subtitleFormatOf("a", "text/webvtt")]).toEqual(["ass", "vtt"]);
});
