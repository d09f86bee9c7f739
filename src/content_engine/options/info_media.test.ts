/*
 * Pins down how options are read from the engine's two shapes, written back, and judged by the
 * small functions of option_facts. The listing shape is strict and fails on wrong kinds, while the
 * extractor's shape skips much of what it can't use.
 */
import { expect, test } from "vitest";
import { type JsonObject, parseJson } from "../../shared/json/ordered_json.ts";
import { infoMediaFromExtractor, infoMediaFromJson, infoMediaToJson } from "./info_media_json.ts";
import { isTorrentSource, magnetDisplayName, needsUrlResolution, sourceDisplayLabel } from "./option_facts.ts";

const option = (more: JsonObject = {}) => infoMediaFromJson({ urlOpt: "https://a.example/page", ...more });

test("an option sent to the engine and read back keeps all but what only the player needs", () => {
  const full = option({
    url: "https://a.example/v.m3u8",
    headers: { Referer: "https://a.example" },
    buffer: { minBufferMs: 2500 },
    videoFormat: "hls",
    isLive: true,
    webViewModelArgs: { url: "https://a.example" },
    drm: { licenseUrl: "https://l.example", headers: { n: 1 } },
    renewal: { refreshAfterSeconds: 1.5, ttlSeconds: -1, obtainedAtMs: 1000 },
    preferredAudioLanguages: [" es ", "", 3],
  });
  // Seconds become milliseconds, 1.5 to 1500, and a negative ttl becomes null. The header's number
  // turns into text, and of the languages only the trimmed "es" stays.
  expect(full).toMatchObject({
    drmHeaders: new Map([["n", "1"]]),
    renewal: { refreshAfter: 1500, ttl: null, obtainedAt: 1000 },
    preferredAudioLanguages: ["es"],
    skipSsl: true,
  });
  // isLive isn't written at all and the web view's arguments go out under another key, so reading
  // back gives their defaults.
  expect(infoMediaFromJson(infoMediaToJson(full))).toEqual({ ...full, isLive: false, webViewModelArgs: null });
});

test.each([{ urlOpt: null }, { headers: { a: 1 } }, { videoFormat: "avi" }, { isLive: "yes" }, { buffer: { a: 1.5 } }])(
  "a bad option fails: %j",
  (fault) => expect(() => option(fault as JsonObject)).toThrow(TypeError),
);

test("the extractor's answer gives its first usable file, in the order of the text", () => {
  const answer = parseJson(
    '{"file":{"1080":"","720":5,"480":"https://v/480","240":"https://v/240"},"buffer":{"a":2.7,"b":"x"}}',
  );
  // 1080 is blank and 720 is a number, so 480 wins. An ordinary object would list such keys by
  // size and give 240 first.
  expect(infoMediaFromExtractor(answer, "https://link", null, null)).toMatchObject({
    url: "https://v/480",
    title: "https://link",
    buffer: new Map([["a", 2]]),
  });
  expect(infoMediaFromExtractor({ file: "" }, "x", null, null)).toBeNull();
});

test("what an option is", () => {
  const resolved = option({ url: "https://v.example/a.mp4" });
  expect(needsUrlResolution(resolved)).toBe(true);
  expect(needsUrlResolution({ ...resolved, urlOpt: resolved.url! })).toBe(false);
  expect(isTorrentSource({ ...resolved, url: " MAGNET:?xt=1" })).toBe(true);
  expect(sourceDisplayLabel(option({ label: " " }), 2)).toBe("fuente 3");
  // A lone %E0 is no valid UTF-8, so the first dn is passed over; in the second both "+" and %20
  // become spaces.
  expect(magnetDisplayName("magnet:?dn=%E0&dn=My+Movie%20(2020)")).toBe("My Movie (2020)");
});
