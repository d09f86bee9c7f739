/*
 * Takes a film from its list of options to its stored end through the real page stack and
 * services, with a scripted engine on one side and a scripted player channel on the other. The
 * engine hands out addresses on a local server, the page opens them in the player, and `told` and
 * `launches` record what that player heard. The test answers through `report`, waiting for the
 * calls it expects before it sends the next event.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { Window } from "happy-dom";
import { render } from "preact";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { routes } from "../../app/root/routes.ts";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { PageStack } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { channelNames } from "../../shared/channel_names.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import type { NativePlayerLaunch, NativePlayerReport } from "../../shared/native_player.ts";
// The route would load it only when it opens, which takes its time here
import "../views/player_page.tsx";

const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });

/** Whoever tries an address before it is played finds a film there. */
const site = createServer((_, response) => {
  response.writeHead(200, { "Content-Type": "video/mp4" });
  // Type and opening bytes are those of an MP4 file, whatever path is asked for. The source called
  // dead therefore passes such a check too and fails only by the player's report.
  response.end(Buffer.from("\0\0\0\x18ftypisom\0\0\0\0isommp42"));
});

let services: RunningServices;
let engine: ScriptedEngine;
let page: Element;
/** What the player was told, without asides such as texts to show. */
const told: [method: string, uri?: string][] = [];
const launches: NativePlayerLaunch[] = [];
let report: (event: NativePlayerReport) => Promise<unknown>;

beforeEach(async () => {
  site.listen(0, "127.0.0.1");
  // Port 0 lets the system pick a free port, which `address()` can tell only once the server
  // listens.
  await once(site, "listening");
  const { port } = site.address() as AddressInfo;
  // Counts over all options, so no address comes twice in a test: dead-1, good-2, then good-3 when
  // the same option is asked again.
  let addresses = 0;
  engine = new ScriptedEngine({
    getIfoMediasExtractors: ({ infoMedia: { urlOpt } }: { infoMedia: { urlOpt: string } }) => [
      { urlOpt, url: `http://127.0.0.1:${port}/${urlOpt}-${++addresses}.mp4` },
    ],
  });
  services = await startServices({ handlers: engine.handlers });

  // `open` and `load` are both noted as "play", so the test doesn't depend on which of them starts
  // a source.
  const launch = (method: string) => (request: NativePlayerLaunch) => {
    launches.push(request);
    told.push([method, request.uri]);
  };
  const nothing = () => {};
  const player = services.device.platform.addPageChannel(channelNames.nativePlayer, {
    open: launch("play"),
    load: launch("play"),
    renew: ({ uri }: { uri: string }) => {
      told.push(["renew", uri]);
      return "applied";
    },
    showApp: () => void told.push(["behind"]),
    resume: () => void told.push(["in front"]),
    close: () => void report({ type: "closed", positionMs: 0, durationMs: 0 }),
    ...{ message: nothing, status: nothing, episodeSteps: nothing, miniLayout: nothing, retry: nothing },
  } as never);
  report = (event) => player.call("event", event);

  const window = new Window();
  vi.stubGlobal("window", window);
  vi.stubGlobal("document", window.document);
  vi.stubGlobal("HTMLElement", window.HTMLElement);
  page = window.document.body as unknown as Element;
});

afterEach(async () => {
  // Unmounts first, while the page can still reach its window and the services.
  render(null, page);
  vi.unstubAllGlobals();
  await services.close();
  site.close();
});

test("a film outlives a source that fails, an address that runs out and a dialog in front, and keeps its place", async () => {
  const box = find("persistentBox");
  // 605 of 6,050 seconds is the ratio 0.1. Playback starts five seconds earlier, which gives the
  // 600,000 ms expected below.
  await box.saveProgress(film.id, 605, 0.1);
  const options = find("mediaOptionsController");
  options.setNowPlaying(film);
  options.requestPlayOptions();
  await vi.waitFor(() => expect(engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(1));
  const offered = ["dead", "good", "spare"].map((urlOpt) => ({ urlOpt, label: urlOpt }));
  await engine.sendOptions(offered, { isLast: true });

  render(<PageStack routes={routes} unknownPage={() => null} />, page);
  const navigator = find("navigator");
  void navigator.push(() => null);
  const closed = navigator.toNamed("/playervideo", { indexSelectedPlayOpt: 0, itemBox: film });
  const heard = async (...expected: [method: string, uri?: unknown]) => {
    await vi.waitFor(() => expect(told).not.toEqual([]));
    expect(told.shift()).toEqual(expected);
  };

  await heard("play", expect.stringContaining("/dead-1.mp4"));
  // A 404 moves on to the next option; the 403 further down has the same option asked for a new
  // address instead.
  await report({ type: "error", code: 2004, name: "ERROR_CODE_IO_BAD_HTTP_STATUS", message: "", httpStatus: 404 });
  await heard("play", expect.stringContaining("/good-2.mp4"));
  // The failed source never reported a position, so the next one starts at the same place.
  expect(launches.map(({ startPositionMs }) => startPositionMs)).toEqual([600_000, 600_000]);

  await report({ type: "initialized", durationMs: 6_050_000, width: 16, height: 9 });
  await report({ type: "progress", positionMs: 700_000, durationMs: 6_050_000, bufferedMs: 0 });
  await report({ type: "authFailure", code: 403 });
  await heard("renew", expect.stringContaining("/good-3.mp4"));

  const { openPageDialogs } = find("engineActionService");
  openPageDialogs.value = 1;
  await heard("behind");
  openPageDialogs.value = 0;
  await heard("in front");

  // 1,210,000 / 6,050,000 = 0.2, checked in storage while the film is still playing.
  await report({ type: "progress", positionMs: 1_210_000, durationMs: 6_050_000, bufferedMs: 0 });
  await box.flush();
  expect(await box.readProgress(film.id)).toEqual({ id: film.id, seconds: 1210, ratio: expect.closeTo(0.2) });
  // The position in the closing report counts, not the last progress: 3,025 of 6,050 seconds, a
  // half.
  await report({ type: "closed", positionMs: 3_025_000, durationMs: 6_050_000 });
  await closed;
  expect(await box.readProgress(film.id)).toEqual({ id: film.id, seconds: 3025, ratio: 0.5 });
  // No call was left unread, so "spare" was never started.
  expect(told).toEqual([]);
});
