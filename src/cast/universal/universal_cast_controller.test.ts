/*
 * Drives a UniversalCastController through scripted protocols, a scripted gateway and a recorded
 * platform, and checks the session state, the gateway sessions released or left, and what the host
 * is told to keep. The protocol double holds a load open until the test settles it, and the
 * gateway double does the same with opening a session, so a test chooses the order in which
 * answers arrive. Fresh doubles are built before each test. Tests that play a second page replace
 * the Google protocol and the controller but keep the gateway, whose record then spans both pages.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLogSink } from "../../shared/log.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import { type CastDevice, type CastProtocol, undeclaredCapabilities } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { CastGatewaySession } from "../models/cast_gateway_session.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import type { CastCommandIds, CastProtocolController, ConnectOptions } from "../models/cast_protocol_controller.ts";
import type { CastSenderGateway } from "../models/cast_services.ts";
import { type CastSessionState, idleCastSessionState } from "../models/cast_session_state.ts";
import type { RunningCast } from "../models/running_cast.ts";
import { castRequest } from "../testing/cast_request.ts";
import { type RecordedPlatform, startRecordedPlatform } from "../testing/recorded_platform.ts";
import { UniversalCastController } from "./universal_cast_controller.ts";

/** A protocol whose receivers answer when the test says so. */
class TestProtocol implements CastProtocolController {
  readonly deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  readonly sessionStates = new BroadcastStream<CastSessionState>();
  readonly loads: { request: CastMediaRequest; ids: CastCommandIds; done: PromiseWithResolvers<void> }[] = [];
  readonly protocol: CastProtocol;
  /**
   * Goes into the reports below. It starts at 0, which the controller accepts in any generation,
   * and then follows the number given to connect or stop.
   */
  generationId = 0;
  /** What the next operation of that name fails with. */
  readonly failures = new Map<string, unknown>();
  /** Holds `stop` and `disconnect` back. */
  leaving: Promise<void> = Promise.resolve();

  constructor(protocol: CastProtocol) {
    this.protocol = protocol;
  }

  report(changes: Partial<CastSessionState>): void {
    const { protocol, generationId } = this;
    this.sessionStates.emit({ ...idleCastSessionState(protocol), connection: "connected", generationId, ...changes });
  }

  running: RunningCast | null = null;

  /**
   * The report goes out before the answer, so the controller receives the running film's state
   * while its own initialize still waits.
   */
  initialize(running: RunningCast | null): Promise<void> {
    this.running = running;
    if (running) this.report({ playback: "playing", media: running.media, device: running.device, position: 5000 });
    return this.#answer("initialize");
  }

  startDiscovery = () => this.#answer("startDiscovery");
  stopDiscovery = () => this.#answer("stopDiscovery");
  play = () => this.#answer("play");
  pause = () => this.#answer("pause");
  seek = () => this.#answer("seek");
  setVolume = () => this.#answer("setVolume");

  connectedTo: RunningCast | null = null;

  async connect(device: CastDevice, generationId: number, { running }: ConnectOptions): Promise<void> {
    this.generationId = generationId;
    this.connectedTo = running;
    // A planned failure throws here, and then no connected report follows.
    await this.#answer("connect");
    this.report({ device });
  }

  /**
   * The loading report is sent at once with the request's number, while the promise stays open
   * until the test settles `done`. Later reports count only with this number, a higher one or 0.
   */
  load(request: CastMediaRequest, ids: CastCommandIds): Promise<void> {
    const done = Promise.withResolvers<void>();
    this.loads.push({ request, ids, done });
    this.report({ playback: "loading", media: request, requestId: ids.requestId });
    return done.promise;
  }

  async stop(generationId: number): Promise<void> {
    this.generationId = generationId;
    await this.leaving;
    await this.#answer("stop");
  }

  /**
   * The same function under a second name, so a failure has to be planned as "stop" to hit
   * disconnect.
   */
  disconnect = this.stop;

  /**
   * A planned failure is used up by the first call, so the same operation succeeds the next time.
   * Being async, it turns the throw into a rejected promise.
   */
  async #answer(operation: string): Promise<void> {
    const failure = this.failures.get(operation);
    this.failures.delete(operation);
    if (failure) throw failure;
  }
}

class TestGateway implements CastSenderGateway {
  readonly opened: PromiseWithResolvers<CastGatewaySession>[] = [];
  readonly released: string[] = [];

  openGatewaySession(): Promise<CastGatewaySession> {
    this.opened.push(Promise.withResolvers());
    return this.opened.at(-1)!.promise;
  }

  /**
   * The index counts openings from 0 and becomes the session's id and the end of its address, so
   * an expected "1" means the second opening. Answering an index that is not opened yet throws,
   * hence the settled() before it in the tests.
   */
  answer(index: number): void {
    const own = {
      subtitles: [],
      leases: [],
      gatewayMimeType: "video/mp4",
      hlsSegmentFormat: null,
      hlsVideoSegmentFormat: null,
    };
    this.opened[index]!.resolve({ ...own, sessionId: `${index}`, url: `http://gateway/${index}` });
  }

  adopted: string | null = null;

  adoptGatewaySession({ sessionId }: CastGatewaySession): void {
    this.adopted = sessionId;
  }

  left: string | null = null;

  leaveGatewaySession = async (sessionId: string) => {
    this.left = sessionId;
  };

  renewGatewaySource = async () => "renewed";

  /**
   * Records the release and then fails, so tests that release a session also show that this
   * failure doesn't reach the caller.
   */
  async releaseGatewaySession(sessionId: string): Promise<void> {
    this.released.push(sessionId);
    throw new Error("It was gone");
  }
}

const receiver = (protocol: CastProtocol, name = "TV"): CastDevice => {
  const none = { address: null, port: null, model: null, description: null, extra: {} };
  return { ...none, protocol, name, id: name, capabilities: undeclaredCapabilities };
};
const viaGateway = castRequest({ headers: { Referer: "x" } });
/**
 * A timer runs after the promise callbacks already queued and those they queue in turn, so steps
 * that wait only on settled promises are through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

let device: RecordedPlatform;
let google: TestProtocol;
let dlna: TestProtocol;
let gateway: TestGateway;
let cast: UniversalCastController;

beforeEach(async () => {
  setLogSink(null);
  device = await startRecordedPlatform(["keepRunningCast", "readRunningCast"]);
  google = new TestProtocol("googleCast");
  dlna = new TestProtocol("dlna");
  gateway = new TestGateway();
  cast = new UniversalCastController([google, dlna], gateway);
});

afterEach(() => device.close());

async function connected(): Promise<void> {
  await cast.initialize();
  await cast.connect(receiver("googleCast"));
}

test("one protocol that works is enough; without any, the first failure is told once", async () => {
  google.failures.set("initialize", new Error("No service"));
  await cast.initialize();
  expect(cast.availableProtocols).toEqual(["dlna"]);
  expect(cast.currentState.value.failure?.message).toBe("googleCast could not be initialized.");

  google.failures.set("initialize", new CastFailure("unavailable", "First"));
  dlna.failures.set("initialize", new CastFailure("unavailable", "Second"));
  const none = new UniversalCastController([google, dlna], gateway);
  await expect(none.initialize()).rejects.toThrow("First");
  // The second call resolves although no protocol works; from then on it is connect that refuses.
  await none.initialize();
  await expect(none.connect(receiver("dlna"))).rejects.toMatchObject({ errorCode: "unavailable" });
});

test("receivers of all protocols stand in one list, by name", async () => {
  await cast.initialize();
  // The protocols report separately, and the second report must not push out the receivers of the
  // first.
  google.deviceUpdates.emit([receiver("googleCast", "salon"), receiver("googleCast", "Cocina")]);
  dlna.deviceUpdates.emit([receiver("dlna", "Dormitorio")]);
  expect(cast.receivers.value.map(({ name }) => name)).toEqual(["Cocina", "Dormitorio", "salon"]);
});

// An empty expectation means that the state stays connected, playing and without a failure. The
// connection is generation 1; connecting took request 1 and the load request 2. So a report of
// generation 9 or of request 1 is dropped, while generation 0 counts as the present one.
test.each<[what: string, change: () => unknown, expected: Partial<CastSessionState>]>([
  ["a report of an older connection", () => google.report({ generationId: 9, playback: "paused" }), {}],
  ["a late report of an older film", () => google.report({ requestId: 1, playback: "paused" }), {}],
  ["a report of another protocol", () => dlna.report({ generationId: 0, playback: "paused" }), {}],
  ["a failure of another protocol", () => dlna.deviceUpdates.emitError(new Error("lost")), {}],
  [
    "a report without a generation",
    () => google.report({ generationId: 0, playback: "paused" }),
    { playback: "paused" },
  ],
  [
    "a refused volume",
    () => {
      google.failures.set("setVolume", new CastFailure("commandFailed", "No volume"));
      return cast.setVolume(2);
    },
    { failure: expect.objectContaining({ message: "No volume" }) as CastFailure },
  ],
])("a film that plays, and %s", async (_what, change, expected) => {
  await connected();
  void cast.loadCastMedia(castRequest({}));
  await settled();
  const { requestId } = google.loads[0]!.ids;
  google.loads[0]!.done.resolve();
  google.report({ playback: "playing", requestId, media: castRequest({}) });
  // Takes changes that return nothing as well as the volume's promise, whose rejection is ignored
  // because only the resulting state is compared.
  await Promise.resolve(change()).catch(() => {});
  const playing = { connection: "connected", playback: "playing", failure: null };
  expect(cast.currentState.value).toMatchObject({ ...playing, ...expected });
});

test("stopping while the gateway opens cancels the load and gives the gateway's session back", async () => {
  await connected();
  const load = cast.loadCastMedia(viaGateway);
  await settled();
  // Raises the generation while the load still waits for the gateway. The session that arrives
  // afterwards belongs to no film, so nothing is sent to the receiver.
  await cast.stopCast();
  gateway.answer(0);
  await expect(load).rejects.toMatchObject({ errorCode: "cancelled" });
  expect([google.loads.length, gateway.released]).toEqual([0, ["0"]]);
});

test("of two films the later one plays, also when the gateway is slower with the first", async () => {
  await connected();
  const first = cast.loadCastMedia(viaGateway);
  await settled();
  const second = cast.loadCastMedia(viaGateway);
  await settled();
  // The second opening is answered first. When session 0 arrives, its film is already superseded,
  // so loads[0] is the second film.
  gateway.answer(1);
  await settled();
  gateway.answer(0);
  await expect(first).rejects.toMatchObject({ errorCode: "cancelled" });
  google.loads[0]!.done.resolve();
  await second;
  expect(google.loads.map(({ request }) => request)).toEqual([{ ...viaGateway, url: "http://gateway/1", headers: {} }]);
  expect(gateway.released).toEqual(["0"]);
  // Renewal needs a held gateway session, so this shows that giving back session 0 left session 1
  // in place.
  expect(await cast.renewCastSource("http://new", null)).toBe("renewed");
});

test("a film that fails after a newer one began is not reported", async () => {
  await connected();
  const first = cast.loadCastMedia(castRequest({ mediaId: "old" }));
  await settled();
  const second = cast.loadCastMedia(castRequest({ mediaId: "new" }));
  await settled();
  // The first caller still gets a rejection, wrapped with the operation's name, while the state
  // goes on showing the newer film.
  google.loads[0]!.done.reject(new Error("Interrupted"));
  await expect(first).rejects.toMatchObject({ message: "Cast command load failed." });
  expect(cast.currentState.value).toMatchObject({ playback: "loading", failure: null, media: { mediaId: "new" } });
  // The latest film's failure does reach the state: playback fails, but the connection stands.
  google.loads[1]!.done.reject(new Error("Unreadable"));
  await expect(second).rejects.toThrow();
  expect(cast.currentState.value).toMatchObject({ connection: "connected", playback: "failed" });
});

test("a receiver chosen while the former one is left keeps its connection", async () => {
  await connected();
  const leaving = Promise.withResolvers<void>();
  google.leaving = leaving.promise;
  const stopped = cast.disconnectCast();
  // The protocol is the same, so connect doesn't wait for the disconnect that is held back. When
  // that one finishes, it notices the connect in between and publishes no idle state over it.
  await cast.connect(receiver("googleCast", "Other"));
  leaving.resolve();
  await stopped;
  expect(cast.currentState.value).toMatchObject({ connection: "connected", device: { name: "Other" } });
  await cast.play();

  // Changing protocol disconnects from the former receiver first. That fails here, and the new
  // connection must come about all the same.
  google.failures.set("stop", new Error("Gone"));
  await cast.connect(receiver("dlna"));
  expect(cast.currentState.value).toMatchObject({ connection: "connected", protocol: "dlna" });
});

test("a session that began elsewhere is taken over; commands need a connection that stands", async () => {
  await cast.initialize();
  await expect(cast.play()).rejects.toMatchObject({ errorCode: "connectionFailed" });
  // This controller never gave out generation 4. Having no connection at that moment, it adopts
  // the number along with the session.
  google.generationId = 4;
  google.report({ connection: "connected", device: receiver("googleCast") });
  await cast.play();
  google.report({ connection: "reconnecting" });
  await expect(cast.play()).rejects.toMatchObject({ errorCode: "connectionFailed" });
  google.report({ connection: "disconnected" });
  expect(await cast.renewCastSource("http://new", null)).toBe("unsupported");
});

/** What the host has been given last. */
const kept = () => {
  // A null text means that the host was told to forget. Before the first call there is nothing to
  // destructure and this throws, which makes vi.waitFor try again.
  const { args } = device.calls.findLast(({ method }) => method === "keepRunningCast")!;
  return (args as { text: string | null }).text;
};

async function playing(request: CastMediaRequest): Promise<void> {
  const load = cast.loadCastMedia(request);
  await settled();
  // Compares by identity: a copy of viaGateway would get no answer and its load would hang. Index
  // 0 suits only the first gateway session of a test.
  if (request === viaGateway) gateway.answer(0);
  await settled();
  google.loads.at(-1)!.done.resolve();
  await load;
}

test("a new page steers what the one before it has sent, and gives back its gateway session", async () => {
  await connected();
  await playing(viaGateway);
  await vi.waitFor(() => expect(kept()).toContain("http://gateway/0"));
  // The next page reads exactly the text that the first one kept, so encoding and decoding are
  // exercised together.
  device.answers.readRunningCast = { ok: true, text: kept()! };

  google = new TestProtocol("googleCast");
  cast = new UniversalCastController([google, dlna], gateway);
  await cast.initialize();
  expect(cast.currentState.value).toMatchObject({
    playback: "playing",
    media: { title: "Film" },
    device: { name: "TV" },
  });
  // The record goes only to the protocol of its receiver, so dlna gets null.
  expect([dlna.running, gateway.adopted]).toEqual([null, "0"]);
  await cast.pause();
  await cast.stopCast();
  expect(gateway.released).toEqual(["0"]);
  await vi.waitFor(() => expect(kept()).toBeNull());
});

test("a receiver that is left plays on; who connects to it again has its film, also on the next page", async () => {
  await connected();
  await playing(viaGateway);
  const { media } = cast.currentState.value;
  await cast.disconnectCast();
  expect([gateway.left, gateway.released]).toEqual(["0", []]);

  device.answers.readRunningCast = { ok: true, text: kept()! };
  google = new TestProtocol("googleCast");
  cast = new UniversalCastController([google, dlna], gateway);
  await cast.initialize();
  // A film that was left is not handed to its protocol, so the new page starts without a
  // connection.
  expect([google.running, cast.currentState.value.connection]).toEqual([null, "disconnected"]);
  // Reading the record has adopted the session once already. Clearing this shows that the report
  // of the moving film adopts it again.
  gateway.adopted = null;
  await cast.connect(receiver("googleCast"));
  expect(google.connectedTo?.media.url).toBe("http://gateway/0");
  // The position matters: a report at 0 is not taken as a sign that the film runs, and it would
  // still count as left.
  google.report({ playback: "playing", media, position: 9000 });
  expect([gateway.adopted, gateway.released]).toEqual(["0", []]);

  void cast.loadCastMedia(castRequest({}));
  await settled();
  expect(gateway.released).toEqual(["0"]);
});

// Leaving is a function because `cast` is not assigned until beforeEach has run. The first row
// changes protocol; the second stays with googleCast, where no disconnect is sent and connect
// itself marks the film as left.
test.each([
  { way: "after it was left", other: () => receiver("dlna"), leave: () => cast.disconnectCast() },
  { way: "straight from its film", other: () => receiver("googleCast", "Other"), leave: async () => {} },
])("a receiver that can't be reached, chosen $way, takes nothing from the one that plays", async ({ other, leave }) => {
  await connected();
  await playing(viaGateway);
  await leave();
  const { protocol } = other();
  const controller = protocol === "dlna" ? dlna : google;
  // Fails by a report, not by throwing. It takes over the generation first, or in the second row
  // the report would be dropped as one of the former connection.
  controller.connect = async (_, generationId) => {
    controller.generationId = generationId;
    controller.report({ connection: "failed" });
  };
  await cast.connect(other());
  await settled();
  expect([gateway.left, gateway.released]).toEqual(["0", []]);
  expect(kept()).toContain('"isLeft":true');
});

// Of 600,000 ms, stopping at 191,000 leaves 409,000, so the film goes on there. Stopping at
// 595,000 leaves 5,000, less than the 10,000 that count as the end, so it starts over.
test.each([
  { position: 191_000, goesOnAt: 191_000 },
  { position: 595_000, goesOnAt: 0 },
])("a film that the receiver stopped at $position goes on at $goesOnAt", async ({ position, goesOnAt }) => {
  await connected();
  const media = castRequest({});
  await playing(media);
  const { requestId } = google.loads[0]!.ids;
  google.report({ playback: "playing", requestId, media, position, duration: 600_000 });
  // This report carries position 0, which must not replace the position noted while the film
  // played.
  google.report({ playback: "ended", requestId, media, position: 0, duration: 600_000 });
  // Not awaited, because the new load is never settled.
  void cast.play();
  await settled();
  expect(google.loads[1]!.request).toEqual({ ...media, startPosition: goesOnAt });
});
