/*
 * Runs real sessions against a scripted receiver on this machine and checks the reports they give.
 * `start` begins a receiver whose answers are set by message type, `connect` joins a session to
 * its port and collects the reports, and `say` lets a test push a status of its own. What these
 * two open is noted in `open` and closed after the test. Pushed statuses arrive later, so the
 * tests wait for their effect before they go on.
 */
import { afterEach, expect, test, vi } from "vitest";
import { makeOwnCertificate } from "../../../sample/receivers/google_cast/own_certificate.ts";
import type { CastLoad, CastSessionReport } from "../../../src/shared/channels/cast.ts";
import { type ScriptedGoogleCast, startScriptedGoogleCast } from "../testing/scripted_google_cast.ts";
import { GoogleCastSession } from "./google_cast_session.ts";

const open: { close(): unknown }[] = [];
// `splice(0)` empties the list while it hands the parts over, so the next test doesn't close them
// again.
afterEach(async () => {
  for (const part of open.splice(0)) await part.close();
});

async function start(...options: Parameters<typeof startScriptedGoogleCast>): Promise<ScriptedGoogleCast> {
  const receiver = await startScriptedGoogleCast(...options);
  open.push(receiver);
  return receiver;
}

/**
 * The session accepts any key and has generation 4, as `film` does. Connecting doesn't reject when
 * the receiver fails, so a test reads the outcome from `reports`, which goes on filling.
 */
async function connect(port: number) {
  const reports: CastSessionReport[] = [];
  const session = new GoogleCastSession({
    receiver: { id: "tv", name: "TV", address: () => ({ address: "127.0.0.1", port }) },
    knownKey: null,
    generationId: 4,
    onReport: (report) => reports.push(report),
    log: () => {},
  });
  open.push({ close: () => session.leave() });
  await session.connect();
  return { session, reports, connections: () => reports.map(({ connection }) => connection) };
}

const film = (requestId: number): CastLoad => ({
  ...{ requestId, generationId: 4, mediaId: "film", url: "http://films.test/secret.mp4", mimeType: "video/mp4" },
  ...{ title: "Film", subtitle: null, imageUrl: null, subtitles: [], durationMs: null, positionMs: 0 },
});
/**
 * Times here are in seconds, those in reports in milliseconds: 5 and 60 come back as 5000 and
 * 60,000. `more` comes last, so it can replace a field before it.
 */
const playing = (mediaSessionId: number, playerState = "PLAYING", more = {}) => ({
  type: "MEDIA_STATUS",
  status: [
    { mediaSessionId, playerState, currentTime: 5, supportedMediaCommands: 3, media: { duration: 60 }, ...more },
  ],
});

test("what the receiver still says of the film before doesn't count for the new one", async () => {
  let films = 0;
  const receiver = await start({ LOAD: () => (films++ === 0 ? playing(1) : null) });
  const { session, reports } = await connect(receiver.port);
  await session.load(film(1));
  // The position runs on while the film plays; a precision of -3 lets it be up to 500 ms off.
  expect(reports.at(-1)).toMatchObject({
    ...{ generationId: 4, requestId: 1, connection: "connected", playback: "playing", canSeek: true },
    ...{ durationMs: 60_000, positionMs: expect.closeTo(5000, -3), deviceId: "tv", sessionId: "session" },
  });
  // Not awaited yet: the second LOAD gets no film as its answer, so this stays pending until a
  // status pushed below settles it.
  const load = session.load(film(2));
  await vi.waitFor(() => expect(receiver.told).toEqual(["LAUNCH", "LOAD", "LOAD"]));
  const before = reports.length;
  receiver.say(playing(1, "IDLE", { idleReason: "INTERRUPTED" }));
  receiver.say(playing(2, "BUFFERING"));
  await load;
  // Exactly one report: the end of film 1 is dropped because its id was noted as replaced, and
  // film 2 settles the load.
  expect(reports.slice(before)).toMatchObject([{ requestId: 2, playback: "buffering" }]);
  receiver.say(playing(2, "IDLE", { idleReason: "ERROR" }));
  await vi.waitFor(() => expect(reports.at(-1)).toMatchObject({ playback: "failed", errorCode: "loadFailed" }));
});

test("a refused film or command leaves the connection as it was", async () => {
  const receiver = await start({
    LOAD: () => ({ type: "LOAD_FAILED" }),
    SET_VOLUME: () => ({ type: "INVALID_REQUEST" }),
  });
  const { session, reports } = await connect(receiver.port);
  await expect(session.load(film(1))).rejects.toMatchObject({ errorCode: "loadFailed" });
  await expect(session.setVolume(0.5)).rejects.toMatchObject({ errorCode: "commandFailed" });
  expect(reports.at(-1)).toMatchObject({ connection: "connected", playback: "failed" });
});

test("a receiver that first asks its user is connected all the same", async () => {
  // This answer names no application, so the session waits half a second and then asks for the
  // status.
  const receiver = await start({ LAUNCH: () => ({ type: "LAUNCH_STATUS", status: "USER_PENDING_AUTHORIZATION" }) });
  const { connections } = await connect(receiver.port);
  expect(connections()).toEqual(["connected"]);
});

test("a film that is gone is not said to play, and somebody else's film ends the session", async () => {
  const receiver = await start({ LOAD: () => playing(1) });
  const { session, reports } = await connect(receiver.port);
  await session.load(film(1));
  receiver.say({ type: "MULTIZONE_STATUS", status: { devices: [] } });
  receiver.say({ type: "MEDIA_STATUS", status: [] });
  await vi.waitFor(() => expect(reports.at(-1)).toMatchObject({ connection: "connected", playback: "idle" }));
  // Film 1 is idle but still the one that the session knows, so id 2 counts as foreign.
  receiver.say(playing(2));
  await vi.waitFor(() => expect(reports.at(-1)).toMatchObject({ connection: "disconnected" }));
});

test("a receiver that vanishes for a moment is found again, with its film", async () => {
  const receiver = await start({ LOAD: () => playing(1) });
  const { session, reports, connections } = await connect(receiver.port);
  await session.load(film(1));
  await receiver.close();
  await vi.waitFor(() => expect(connections().at(-1)).toBe("reconnecting"));
  await expect(session.pause()).rejects.toMatchObject({ errorCode: "connectionLost", retryable: true });
  // It takes over the old port, since the session keeps trying the same address. The request
  // number 1 outlives the break.
  await start({}, { port: receiver.port, films: playing(1).status });
  await vi.waitFor(() => expect(connections().at(-1)).toBe("connected"));
  expect(reports.at(-1)).toMatchObject({ requestId: 1, playback: "playing" });
});

test("a device with another key in the receiver's place is told nothing", async () => {
  const receiver = await start({ LOAD: () => playing(1) });
  const { session, reports } = await connect(receiver.port);
  await session.load(film(1));
  await receiver.close();
  const stranger = await start({}, { port: receiver.port, identity: makeOwnCertificate("receiver") });
  // Another key ends the attempts at once, while a receiver that is merely away would be tried for
  // 30 seconds.
  await vi.waitFor(() => expect(reports.at(-1)?.connection).toBe("failed"));
  expect(reports.at(-1)).toMatchObject({ errorCode: "connectionLost", retryable: false });
  expect(stranger.told).toEqual([]);
  await expect(session.load(film(2))).rejects.toMatchObject({ errorCode: "connectionLost" });
});

test.each([
  ["a message of 2 GB", Buffer.from("7fffffff", "hex")],
  ["a message that breaks off", Buffer.from("0000000312ff01", "hex")],
  ["a web page", Buffer.from("HTTP/1.1 400 Bad Request\r\n\r\n")],
])("nonsense in place of an answer ends the connection: %s", async (_, bytes) => {
  // The type has to be written out because the initializer refers to `receiver` itself. It has its
  // value by the time a LAUNCH arrives.
  const receiver: ScriptedGoogleCast = await start({
    LAUNCH() {
      receiver.write(bytes);
      return null;
    },
  });
  const { reports } = await connect(receiver.port);
  // One report and no attempt to reconnect, since the session was never connected.
  expect(reports).toMatchObject([{ connection: "failed", playback: "idle", errorCode: "connectionFailed" }]);
});
