/*
 * Drives the gateway's page end against a real host core that serves files over HTTP, with the
 * platform's lease and guard calls replaced by recorders. The first test follows a session from
 * opening through fetching to release, and then the guard's delayed stop. The second covers
 * sources and sessions that are refused. Each test gets its own folder, core, platform and
 * gateway, which are closed again in the reverse of that order.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { webService } from "../../../host/core/testing/web_service.ts";
import { createHostCore, type NativeCore } from "../../../host/host_core.ts";
import { readSettings } from "../../../host/settings.ts";
import { type CastDevice, undeclaredCapabilities } from "../../cast/models/cast_device.ts";
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";
import { emptyInfoMedia } from "../../content_engine/options/info_media.ts";
import { appCoreSignalHandlers, startNativeCore } from "../../core_bridge/index.ts";
import { SharedMediaManifestCache } from "../../downloads/engine/analysis/shared_manifest_cache.ts";
import { channelNames, setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import type { CastCalls } from "../../shared/channels/cast.ts";
import type { Handlers } from "../../shared/channels/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { buildCastRequest } from "../media/option_request.ts";
import { CastGateway } from "./cast_gateway.ts";

/**
 * The DLNA protocol matters: it makes the gateway offer subtitles with an ".srt" ending, which the
 * addresses below rely on.
 */
const receiver: CastDevice = {
  ...{ id: "1", name: "Salón", address: "127.0.0.1", port: 8009, protocol: "dlna" },
  ...{ model: null, description: null, capabilities: undeclaredCapabilities, extra: {} },
};
/**
 * Has markup, an escaped ampersand and times without hours, so the conversion to the text below
 * has something to change in each.
 */
const webVtt = "WEBVTT\n\n00:01.000 --> 00:02.500\n<i>Tom</i> &amp; Ana\n";
/** For those receivers that know no other kind. */
const srt = "1\n00:00:01,000 --> 00:00:02,500\n<i>Tom</i> & Ana\n\n";
let folder: string;
let core: NativeCore;
let device: TestPlatform;
let gateway: CastGateway;
let calls: string[];
/**
 * What the platform says when the guard is to start; a test sets a refusal before it opens a
 * session.
 */
let guardAnswer: { ok: true } | { ok: false; message?: string };

beforeEach(async () => {
  setLogSink(null);
  folder = await mkdtemp(join(tmpdir(), "lumora-cast-"));
  await writeFile(join(folder, "film.mp3"), "ID3 film");
  await writeFile(join(folder, "a.vtt"), webVtt);
  core = createHostCore({
    settings: { ...readSettings(), engineUrl: "" },
    dataFolder: folder,
    supportFolder: join(folder, "support"),
    resolvePath: async (path: string) => path,
    // The other half of the lease handler below, which answers with descriptor 5: reading that
    // handle yields a.vtt.
    pathOfHandle: (handle) => (handle === 5 ? join(folder, "a.vtt") : null),
    versionCode: 1,
    log: () => {},
  });
  device = await createTestPlatform({ dataDir: folder, core });
  setPlatform(device.platform);
  calls = [];
  guardAnswer = { ok: true };
  device.hostPeer.handle(channelNames.cast, {
    openLocalFileLease: () => ({ ok: true, leaseId: "lease", fd: 5 }),
    closeLocalFileLease({ leaseId }) {
      calls.push(`close ${leaseId}`);
      return { ok: true };
    },
    startGatewayGuard({ receiverName }) {
      calls.push(`start ${receiverName}`);
      return guardAnswer;
    },
    stopGatewayGuard() {
      calls.push("stop");
      return { ok: true };
    },
  } satisfies Partial<Handlers<CastCalls>> as never);
  await startNativeCore(appCoreSignalHandlers());
  // Gets a manifest cache of its own, so nothing is carried over from another test through the
  // shared one.
  gateway = new CastGateway(new SharedMediaManifestCache());
});
afterEach(async () => {
  vi.useRealTimers();
  await device.close();
  await core.close();
  await rm(folder, { recursive: true });
});

/**
 * Starts from a request for the film on disk; the changes replace whole fields.
 */
const requestFor = (changes: Partial<CastMediaRequest> = {}): CastMediaRequest => ({
  ...buildCastRequest({ ...emptyInfoMedia, title: "Film", url: join(folder, "film.mp3") }, 0, null),
  ...changes,
});

test("a file and its subtitles are served until the session is released; the guard ends 8 s later", async () => {
  const track = { label: "a", language: "es", mimeType: "text/vtt", isDefault: false };
  const site = await webService((_, response) => void response.end(webVtt));
  // One address for each way a subtitle can come: from the web, through a platform lease, and from
  // a plain path. The query in the first shows that the whole address goes into the resource name.
  const urls = [`${site.url}/a?b`, "content://lumora/1/a.vtt", `file://${folder}/a.vtt`];
  const request = requestFor({ subtitles: urls.map((url) => ({ ...track, url })) });
  const session = await gateway.openGatewaySession(request, receiver);
  for (const { url } of session.subtitles) expect(await (await fetch(url)).text()).toBe(srt);
  // Keeps the last two parts of each path: "r" for web subtitles, "l" for local ones, numbered by
  // their place in the list. That is why the local ones begin at 1.
  expect(session.subtitles.map(({ url }) => /\/([lr]\/[^/]*)$/.exec(url)?.[1])).toEqual([
    `r/${Buffer.from(urls[0]!).toString("base64url")}.srt`,
    "l/subtitle-1.srt",
    "l/subtitle-2.srt",
  ]);
  expect(await (await fetch(session.url)).text()).toBe("ID3 film");
  expect(await gateway.renewGatewaySource("unknown", "https://a.b/c", null).catch(({ cause }) => cause)).toBe(
    "unknownSession",
  );
  await site.close();

  // Fakes just the two functions the guard's delay is tested with; other clocks and the network go
  // on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await gateway.releaseGatewaySession(session.sessionId);
  await expect(fetch(session.url)).rejects.toThrow();
  // Stops 100 ms short of the 8 s, so the next session opens while the guard is still waiting to
  // end.
  vi.advanceTimersByTime(7900);
  const next = await gateway.openGatewaySession(requestFor(), receiver);
  // Takes the clock well past the first deadline. With a session open the guard must not stop, and
  // the list of calls below would show it if it did.
  vi.advanceTimersByTime(9000);
  await gateway.releaseGatewaySession(next.sessionId);
  // No session is open any more, but the guard counts as active until its delay is over.
  expect(gateway.isActive).toBe(true);
  vi.advanceTimersByTime(8000);
  await vi.waitFor(() => expect(calls).toEqual(["start Salón", "close lease", "start Salón", "stop"]));
  await vi.waitFor(() => expect(gateway.isActive).toBe(false));
});

test("a session that can't be used is closed again", async () => {
  // The session is exposed before the guard refuses, so this covers taking back one that already
  // exists.
  guardAnswer = { ok: false, message: "No" };
  await expect(gateway.openGatewaySession(requestFor(), receiver)).rejects.toMatchObject({
    errorCode: "gatewayFailed",
    message: "No",
  });
  expect(gateway.isActive).toBe(false);
  await expect(gateway.openGatewaySession(requestFor({ localPath: "" }), receiver)).rejects.toThrow("is empty");
  // Nothing is expected to listen on this port, so the core fails to reach the origin and names
  // that as the cause. The blank address further down is refused before any command is sent.
  const remote = requestFor({ kind: "remote", url: "http://127.0.0.1:1/a" });
  await expect(gateway.preflightRemoteSource(remote)).rejects.toMatchObject({ cause: "originFailed" });
  await expect(gateway.preflightRemoteSource({ ...remote, url: " " })).rejects.toMatchObject({
    errorCode: "loadFailed",
  });
});
