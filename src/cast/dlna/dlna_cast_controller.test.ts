import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import type { CastDevice } from "../models/cast_device.ts";
import { castRequest } from "../testing/cast_request.ts";
import { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { DlnaCastController } from "./dlna_cast_controller.ts";
import { type FakeRenderer, type RendererManners, startFakeRenderer } from "./testing/fake_renderer.ts";

const noGateway = {
  openGatewaySession: () => Promise.reject(new Error("There is none")),
  renewGatewaySource: async () => "",
  releaseGatewaySession: async () => {},
};

let device: TestPlatform;
let cast: UniversalCastController;
let renderer: FakeRenderer | null = null;

beforeEach(async () => {
  setLogSink(null);
  device = await createTestPlatform();
  setPlatform(device.platform);
  cast = new UniversalCastController([new DlnaCastController()], noGateway);
  await cast.initialize();
});

afterEach(async () => {
  await cast.disconnectCast();
  await cast.stopDiscovery();
  await renderer?.close();
  renderer = null;
  setPlatform(null);
  await device.close();
});

const polite: RendererManners = {
  name: `TV ${process.pid}`,
  seekBeforePlay: "works",
  tellsDuration: true,
  sink: "http-get:*:VIDEO/MP4:DLNA.ORG_PN=AVC, ,http-get:*:audio/mpeg:*",
};

async function connect(manners: Partial<RendererManners> = {}): Promise<FakeRenderer> {
  renderer = await startFakeRenderer({ ...polite, ...manners });
  await cast.startDiscovery();
  await cast.connect(await found(manners.name ?? polite.name));
  await vi.waitFor(() => expect(cast.currentState.value.connection).toBe("connected"));
  return renderer;
}

function found(name: string): Promise<CastDevice> {
  const find = () => cast.receivers.value.find((receiver) => receiver.name === `${name} & Co`);
  return vi.waitFor(() => find() ?? Promise.reject(new Error(`${name} was not found`)));
}

const commands = ({ calls }: FakeRenderer) =>
  calls.filter(({ action }) => action !== "GetProtocolInfo").map(({ action, args }) => [action, args.Target ?? ""]);

test("a search asks eight times from each address, and finds what odd descriptions describe", async () => {
  const { searches } = await connect();
  await vi.waitFor(() => expect(Math.max(...[...searches.values()].map((sent) => sent.length))).toBe(8));
  const sent = [...searches.values()].find(({ length }) => length === 8)!;
  const targets = [
    "urn:schemas-upnp-org:device:MediaRenderer:1",
    "urn:schemas-upnp-org:device:MediaRenderer:2",
    "upnp:rootdevice",
    "ssdp:all",
  ];
  const lines = ["M-SEARCH * HTTP/1.1", "HOST: 239.255.255.250:1900", 'MAN: "ssdp:discover"', "MX: 3"];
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
  const again = manners.seekBeforePlay ? [["Seek", "00:01:30"]] : [];
  expect(commands(tv)).toEqual([...first, ...again]);
  expect(tv.calls.find(({ action }) => action === "SetAVTransportURI")?.body).toContain(
    "&lt;dc:title&gt;Tom &amp;amp; &amp;lt;Jerry&amp;gt;&lt;/dc:title&gt;",
  );
  expect(new Set(positions)).toEqual(new Set([90_000]));
});

test("a renderer that still tells the place of the film before is brought to that of the new one", async () => {
  const tv = await connect({ seekBeforePlay: "forgotten", lagMs: 800 });
  await cast.loadCastMedia(castRequest({}));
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
    Object.assign(tv, { state, position: 95 });
    await vi.waitFor(() => expect(cast.currentState.value.position).toBe(95_000), { timeout: 3000 });
    await cast.loadCastMedia(castRequest({ mediaId: "other" }));
    expect(tv).toMatchObject({ state: "PLAYING", position: 0 });
  },
);

test("a renderer that isn't ready yet is told again, and one that seeks by another unit in that", async () => {
  const tv = await connect();
  tv.refusals.set("Play", 701);
  setTimeout(() => tv.refusals.delete("Play"), 400);
  await cast.loadCastMedia(castRequest({}));
  expect(tv.state).toBe("PLAYING");
  tv.refusals.set("Seek", 710);
  await expect(cast.seek(30_000)).rejects.toMatchObject({ errorCode: "commandFailed" });
  expect(tv.calls.slice(-2).map(({ args }) => args.Unit)).toEqual(["REL_TIME", "ABS_TIME"]);
});

test("a question without an answer suspends the session only until the next one", async () => {
  const tv = await connect();
  await cast.loadCastMedia(castRequest({}));
  tv.silences = 1;
  await vi.waitFor(() => expect(cast.currentState.value).toMatchObject({ connection: "suspended" }));
  await vi.waitFor(() => expect(cast.currentState.value).toMatchObject({ connection: "connected", failure: null }));
  await cast.pause();
  expect(tv.state).toBe("PAUSED_PLAYBACK");
});

test("a film that is accepted and never plays is not said to play", async () => {
  await connect({ canPlay: false });
  const states = new Set<string>();
  cast.sessionStates.listen(({ playback }) => states.add(playback));
  await cast.loadCastMedia(castRequest({}));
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
  expect(states).toEqual(new Set(["loading", "failed", "idle"]));
  await expect(cast.loadCastMedia(castRequest({ mimeType: "video/x-matroska" }))).rejects.toMatchObject({
    errorCode: "unsupportedMedia",
  });
});
