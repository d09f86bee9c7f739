/*
 * Drives `DlnaCastController` through `UniversalCastController` against a fake renderer, whose
 * manners imitate the odd ways of televisions. Each test connects first, then loads or commands,
 * and looks at two sides: the calls and the state that the renderer has, and the session states
 * that the controller emits. Trouble is set on the running renderer through its refusals, delays
 * and silences. What arrives by polling is waited for, since it comes only with a later answer.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { readXml } from "../../shared/xml/read_xml.ts";
import type { CastDevice } from "../models/cast_device.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import { castRequest } from "../testing/cast_request.ts";
import { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { DlnaCastController } from "./dlna_cast_controller.ts";
import { type FakeRenderer, type RendererManners, startFakeRenderer } from "./testing/fake_renderer.ts";

/**
 * Opening a gateway session is refused, so a film that needed one couldn't load here. The other
 * members do nothing.
 */
const noGateway = {
  openGatewaySession: () => Promise.reject(new Error("There is none")),
  adoptGatewaySession: () => {},
  renewGatewaySource: async () => "",
  releaseGatewaySession: async () => {},
  leaveGatewaySession: async () => {},
};

let device: TestPlatform;
let cast: UniversalCastController;
let renderer: FakeRenderer | null = null;

beforeEach(async () => {
  setLogSink(null);
  device = await createTestPlatform();
  setPlatform(device.platform);
  // The platform has to be set by now: `DlnaCastController` asks it for an HTTP client as soon as
  // it is constructed.
  cast = new UniversalCastController([new DlnaCastController()], noGateway);
  await cast.initialize();
});

// Casting and discovery end while the renderer and the platform are still there to answer them.
afterEach(async () => {
  await cast.disconnectCast();
  await cast.stopDiscovery();
  await renderer?.close();
  renderer = null;
  setPlatform(null);
  await device.close();
});

/**
 * The process id keeps test runs on the same network from finding each other's renderer. The sink
 * has capitals and a blank entry on purpose, which the first test expects to be lowered and
 * skipped.
 */
const polite: RendererManners = {
  name: `TV ${process.pid}`,
  seekBeforePlay: "works",
  tellsDuration: true,
  sink: "http-get:*:VIDEO/MP4:DLNA.ORG_PN=AVC, ,http-get:*:audio/mpeg:*",
};

/**
 * Starts a renderer and takes the whole way to it: search, choice from the list, connection.
 * Manners that are left out are the polite ones.
 */
async function connect(manners: Partial<RendererManners> = {}): Promise<FakeRenderer> {
  renderer = await startFakeRenderer({ ...polite, ...manners });
  await cast.startDiscovery();
  await cast.connect(await found(manners.name ?? polite.name));
  await vi.waitFor(() => expect(cast.currentState.value.connection).toBe("connected"));
  return renderer;
}

function found(name: string): Promise<CastDevice> {
  // The ampersand has to come through the reading of the description, or no receiver matches. A
  // rejection makes `waitFor` look again.
  const find = () => cast.receivers.value.find((receiver) => receiver.name === `${name} & Co`);
  return vi.waitFor(() => find() ?? Promise.reject(new Error(`${name} was not found`)));
}

/**
 * Leaves out the question about formats, which isn't a command of the film. Actions without a
 * target get an empty text, so that they compare easily.
 */
const commands = ({ calls }: FakeRenderer) =>
  calls.filter(({ action }) => action !== "GetProtocolInfo").map(({ action, args }) => [action, args.Target ?? ""]);

test("a search asks eight times from each address, and finds what odd descriptions describe", async () => {
  const { searches } = await connect();
  // Addresses may be at different points of the search, so this waits for the one that is furthest
  // and then checks what that one has sent.
  await vi.waitFor(() => expect(Math.max(...[...searches.values()].map((sent) => sent.length))).toBe(8));
  const sent = [...searches.values()].find(({ length }) => length === 8)!;
  const targets = [
    "urn:schemas-upnp-org:device:MediaRenderer:1",
    "urn:schemas-upnp-org:device:MediaRenderer:2",
    "upnp:rootdevice",
    "ssdp:all",
  ];
  const lines = ["M-SEARCH * HTTP/1.1", "HOST: 239.255.255.250:1900", 'MAN: "ssdp:discover"', "MX: 3"];
  // The four targets are asked for in order, and then once more. The two empty entries at the end
  // give the blank line that closes the header.
  expect(sent).toEqual(
    [...targets, ...targets].map((target) =>
      [...lines, "USER-AGENT: Lumora/1.0 UPnP/1.1", `ST: ${target}`, "", ""].join("\r\n"),
    ),
  );
  expect(await found(polite.name)).toMatchObject({
    id: `uuid:${polite.name}`,
    protocol: "dlna",
    model: "One",
    capabilities: { mimeTypes: new Set(["video/mp4", "audio/mpeg"]), canSeek: true, canSetVolume: true },
  });
});

test.each<Partial<RendererManners>>([
  {},
  { seekBeforePlay: "refused" },
  { seekBeforePlay: "forgotten" },
  { seekBeforePlay: "forgotten", tellsDuration: false },
])("a film begins where it should on a renderer with the manners %o", async (manners) => {
  const tv = await connect(manners);
  const positions: number[] = [];
  cast.sessionStates.listen(({ media, position }) => void (media && positions.push(position)));
  await cast.loadCastMedia(castRequest({ title: "Tom & <Jerry>", startPosition: 90_000 }));
  const first = [
    ["SetAVTransportURI", ""],
    ["Seek", "00:01:30"],
    ["Play", ""],
  ];
  await vi.waitFor(() => expect(tv.position).toBe(90));
  // Without a manner of its own the renderer seeks before it plays, and one `Seek` is enough. One
  // that refused or forgot it must get 00:01:30 again after `Play`.
  const again = manners.seekBeforePlay ? [["Seek", "00:01:30"]] : [];
  expect(commands(tv)).toEqual([...first, ...again]);
  // The title is escaped twice: once within the metadata, and once more because the metadata is
  // itself text within the XML of the command.
  expect(tv.calls.find(({ action }) => action === "SetAVTransportURI")?.body).toContain(
    "&lt;dc:title&gt;Tom &amp;amp; &amp;lt;Jerry&amp;gt;&lt;/dc:title&gt;",
  );
  // Listeners must not see the film at 0 on its way to the start, even while the renderer is
  // there.
  expect(new Set(positions)).toEqual(new Set([90_000]));
});

test("a renderer that still tells the place of the film before is brought to that of the new one", async () => {
  const tv = await connect({ seekBeforePlay: "forgotten", lagMs: 800 });
  await cast.loadCastMedia(castRequest({}));
  // The old place lies 5 s after the new start. If it were believed, the new film would seem to be
  // past its start already and would never be sent to 90 s.
  tv.position = 95;
  await vi.waitFor(() => expect(cast.currentState.value.position).toBe(95_000));
  const positions = new Set<number>();
  cast.sessionStates.listen(({ position }) => positions.add(position));
  await cast.loadCastMedia(castRequest({ mediaId: "other", startPosition: 90_000 }));
  await vi.waitFor(() => expect(tv.position).toBe(90));
  expect(positions).toEqual(new Set([90_000]));
});

test.each([
  ["refuses", "PLAYING"],
  ["goesOn", "PAUSED_PLAYBACK"],
] as const)(
  "the next film begins on a renderer that %s unless it is stopped first, when it is %s",
  async (manner, state) => {
    const tv = await connect({ unlessStopped: manner });
    await cast.loadCastMedia(castRequest({}));
    // The controller must have seen this state before the next load, because what it last knew
    // decides whether it stops the renderer first.
    Object.assign(tv, { state, position: 95 });
    await vi.waitFor(() => expect(cast.currentState.value.position).toBe(95_000), { timeout: 3000 });
    await cast.loadCastMedia(castRequest({ mediaId: "other" }));
    expect(tv).toMatchObject({ state: "PLAYING", position: 0 });
  },
);

test("a renderer that isn't ready yet is told again, and one that seeks by another unit in that", async () => {
  const tv = await connect();
  tv.refusals.set("Play", 701);
  // The refusal ends after 400 ms, so the load succeeds only if `Play` is sent again on its own.
  setTimeout(() => tv.refusals.delete("Play"), 400);
  await cast.loadCastMedia(castRequest({}));
  expect(tv.state).toBe("PLAYING");
  tv.refusals.set("Seek", 710);
  // Here the refusal stays. Both units are tried, and only when the second fails too does the
  // caller hear of it.
  await expect(cast.seek(30_000)).rejects.toMatchObject({ errorCode: "commandFailed" });
  expect(tv.calls.slice(-2).map(({ args }) => args.Unit)).toEqual(["REL_TIME", "ABS_TIME"]);
});

test("a renderer has time to open the film before it answers", async () => {
  const tv = await connect();
  for (const action of ["SetAVTransportURI", "Play"]) tv.delays.set(action, 10_000);
  // The real functions are kept before they are replaced; otherwise the replacements would call
  // themselves. Both run ten times as fast, so a wait of 10 000 ms takes 1000 and the proportions
  // between delays and timeouts stay.
  const { timeout } = AbortSignal;
  const wait = setTimeout;
  vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => timeout.call(AbortSignal, ms / 10));
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((run: () => void, ms = 0) => wait(run, ms / 10)) as never);
  await cast.loadCastMedia(castRequest({})).finally(() => vi.restoreAllMocks());
  expect(cast.currentState.value).toMatchObject({ playback: "playing", failure: null });
});

test("a question without an answer suspends the session only until the next one", async () => {
  const tv = await connect();
  await cast.loadCastMedia(castRequest({}));
  // Just one question goes unanswered, so the next poll has to bring the connection back and clear
  // the failure.
  tv.silences = 1;
  await vi.waitFor(() => expect(cast.currentState.value).toMatchObject({ connection: "suspended" }));
  await vi.waitFor(() => expect(cast.currentState.value).toMatchObject({ connection: "connected", failure: null }));
  await cast.pause();
  expect(tv.state).toBe("PAUSED_PLAYBACK");
});

test("the volume is the renderer's own, and one step away from it is a small one", async () => {
  const tv = await connect();
  await vi.waitFor(() => expect(cast.currentState.value.volume).toBe(0.2));
  await cast.setVolume(0.15);
  expect(tv.volume).toBe(15);
  // Changed at the television itself, so only a poll can bring it: 40 there is 0.4 here.
  tv.volume = 40;
  await vi.waitFor(() => expect(cast.currentState.value.volume).toBe(0.4), { timeout: 3000 });
});

test("a renderer that is silent for half a minute is lost", async () => {
  const tv = await connect();
  tv.silences = Number.POSITIVE_INFINITY;
  await vi.waitFor(() => expect(cast.currentState.value.connection).toBe("suspended"), { timeout: 3000 });
  // The silence must have been noticed before the clock jumps, since it is counted from the first
  // failed poll. 31 s are just over the limit of 30 s, and only the date moves: polls go on at
  // their usual pace.
  vi.setSystemTime(Date.now() + 31_000);
  await vi.waitFor(() => expect(cast.currentState.value.connection).toBe("failed"), { timeout: 3000 });
  vi.useRealTimers();
  expect(cast.currentState.value.failure?.errorCode).toBe("connectionLost");
});

test("a film comes with the chosen subtitle", async () => {
  const tv = await connect();
  const track = { label: "", language: "es", mimeType: "application/x-subrip" };
  const subtitles = ["a", "b"].map((name) => ({ ...track, url: `http://tv/${name}?1&2`, isDefault: name === "b" }));
  const dlna = cast.controllerFor("dlna");
  // Goes straight to the protocol's controller, so the ids are given by hand. The generation has
  // to be that of the connection, or the load is refused as obsolete.
  await dlna.load(castRequest({ subtitles }), { generationId: 1, requestId: 1 });
  const metadata = tv.calls.find(({ action }) => action === "SetAVTransportURI")!.args.CurrentURIMetaData!;
  const [item] = readXml(metadata).children;
  const told = item!.children.map(({ name, text, attributes }) => [name, text, ...Object.values(attributes)]);
  // Track b is the default one, and a must not appear. Its address holds an ampersand, which has
  // to survive both escapings.
  expect(told.slice(-2)).toEqual([
    ["res", "http://tv/b?1&2", "http-get:*:text/srt:*"],
    ["sec:CaptionInfoEx", "http://tv/b?1&2", "srt"],
  ]);
});

test.each([
  ["still plays", "PLAYING", "", "Film"],
  ["has stopped", "STOPPED", "", undefined],
  ["was given another film in place of", "PLAYING", "&other", undefined],
])("the next page finds a renderer that %s what it was given", async (_, state, other, title) => {
  const tv = await connect();
  await cast.loadCastMedia(castRequest({}));
  const { device: television, media } = cast.currentState.value;
  tv.state = state;
  // A second controller stands for the page after a reload: it knows nothing but what `initialize`
  // is given.
  const next = new DlnaCastController();
  const states: CastSessionState[] = [];
  next.sessionStates.listen((told) => states.push(told));
  const given = { ...media!, url: media!.url + other };
  const running = { ...{ device: television!, sessionId: null, media: given, gatewaySession: null }, position: 0 };
  await next.initialize({ ...running, duration: null, isLeft: false });
  // The first state only says that it is connected. What the renderer plays is known with the
  // first answer, which brings the second.
  await vi.waitFor(() => expect(states.length).toBeGreaterThan(1));
  expect(states.at(-1)!.media?.title).toBe(title);
  // It has a polling timer of its own, which `afterEach` doesn't know about.
  await next.disconnect(1);
});

test("a film that is accepted and never plays is not said to play", async () => {
  await connect({ canPlay: false });
  const states = new Set<string>();
  cast.sessionStates.listen(({ playback }) => states.add(playback));
  await cast.loadCastMedia(castRequest({}));
  // The whole set is compared, so a single "playing" or "buffering" in between would fail the
  // test.
  await vi.waitFor(() => expect(states).toEqual(new Set(["loading", "ended"])));
});

test("a film that couldn't be loaded has not ended", async () => {
  const tv = await connect();
  const states = new Set<string>();
  cast.sessionStates.listen(({ playback }) => states.add(playback));
  tv.refusals.set("Play", 500);
  await expect(cast.loadCastMedia(castRequest({}))).rejects.toMatchObject({
    errorCode: "commandFailed",
    message: "DLNA Play failed with HTTP 500.",
    retryable: true,
  });
  await vi.waitFor(() => expect(cast.currentState.value.playback).toBe("idle"));
  // "ended" is missing on purpose: a film that never began must not look as if it had been watched
  // to its end.
  expect(states).toEqual(new Set(["loading", "failed", "idle"]));
  // The sink names only MP4 and MPEG audio, so this is refused before anything is sent to the
  // renderer.
  await expect(cast.loadCastMedia(castRequest({ mimeType: "video/x-matroska" }))).rejects.toMatchObject({
    errorCode: "unsupportedMedia",
  });
});
