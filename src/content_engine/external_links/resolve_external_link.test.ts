/*
 * Runs resolveExternalLink through the real core bridge, with a scripted link in place of the
 * native core. The link decodes each request, answers at once or stays silent, and fake timers let
 * the time limits run out without waiting. The cases pin down the order engine, core, fallback.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { appCoreSignalHandlers, startNativeCore } from "../../core_bridge/index.ts";
import { type Platform, setPlatform } from "../../platform/index.ts";
import type { CoreFrame } from "../../shared/host_protocol/index.ts";
import { type ExternalLinkQuery, fromCore, toCore } from "../../shared/messages/index.ts";
import { resolveExternalLink } from "./resolve_external_link.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  setPlatform(null);
});

const query: ExternalLinkQuery = {
  site: "imdb",
  title: "Órbita",
  originalTitle: null,
  year: 2021,
  mediaType: "movie",
  tmdbId: null,
  imdbId: null,
  wikidataId: null,
};

/** `engine` is the engine's answer as JSON text, `core` the core's address, null when it stays silent. */
async function resolveWith(engine: string, core: string | null) {
  // Does nothing until the bridge calls prepare and hands over its own receiver.
  let post: (frame: CoreFrame) => void = () => {};
  const answer = (name: "JsEvalRes" | "ResolveExternalLinkResp", message: never) =>
    post({ name, payload: fromCore[name].toBytes(message), binary: new Uint8Array() });
  const link = {
    prepare: (next: typeof post) => {
      post = next;
    },
    start: async () => {},
    send: ({ name, payload }: CoreFrame) => {
      if (name === "JsEvalReq") {
        answer("JsEvalRes", { id: toCore.JsEvalReq.fromBytes(payload).id, result: engine, error: "" } as never);
      }
      if (name === "ResolveExternalLinkReq" && core !== null) {
        // The answer must carry the request's own id, as the asker ignores those with another.
        const { id } = toCore.ResolveExternalLinkReq.fromBytes(payload);
        answer("ResolveExternalLinkResp", { id, url: core, source: "core", score: 0.9 } as never);
      }
    },
  };
  setPlatform({ core: link } as unknown as Platform);
  await startNativeCore(appCoreSignalHandlers());
  const resolved = resolveExternalLink(query);
  // Both limits together are 12,000 + 20,000 = 32,000 ms, so 40,000 covers a silent core. The time
  // has to pass before the result is awaited, or that case would never end.
  await vi.advanceTimersByTimeAsync(40_000);
  const { url, source } = await resolved;
  return `${source} ${url}`;
}

// A plain http address from the engine is refused and the core is asked, yet the core may give one
// on localhost. In the last row "Ó" becomes %C3%93 and the year joins the title.
test.each([
  ['{"url":"https://engine.example/1"}', "https://core.example/1", "ts https://engine.example/1"],
  ['{"url":"http://engine.example/1"}', "https://core.example/1", "core https://core.example/1"],
  ['{"url":"http://localhost:1/"}', "http://localhost:1/2", "core http://localhost:1/2"],
  ["null", null, "fallback https://www.imdb.com/find/?q=%C3%93rbita%202021&s=tt"],
])("engine %s, core %s: %s", async (engine, core, expected) => {
  expect(await resolveWith(engine, core)).toBe(expected);
});
