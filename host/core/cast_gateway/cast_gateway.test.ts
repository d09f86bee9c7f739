/*
 * Plays both ends of a cast: commands to the gateway stand for the application, and plain HTTP
 * requests to the addresses it returns stand for the receiver. Each test starts a gateway of its
 * own, which `await using` closes at the end, while the folder with a film and a subtitle is
 * shared. Where a film comes from the web, a small local server is its site, and what that server
 * was asked for, or what it echoes, shows what the gateway passed on. A command that fails
 * resolves with a code in `failed`, so refusals are compared like other results.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { type Answer, listen, send } from "../../media/testing/served_media.ts";
import { exposedAddress, exposedFile, lanAddress, startGateway } from "./testing/running_gateway.ts";

/**
 * The value of a byte tells where it lies, so a range cut at the wrong place can't match: byte
 * 1000 is 1000 - 3 * 251 = 247, and byte 1004 starts again at 0.
 */
const film = Buffer.from(Array.from({ length: 5000 }, (_, index) => index % 251));
const srt = "1\n00:00:01,000 --> 00:00:02,500\n<font color=red>Tom & <i>Ana</i></font>\n";
/**
 * What the gateway has to make of `srt`: the number of the cue goes, the comma in the times
 * becomes a point, the font tag is dropped, the italics stay and the bare ampersand is escaped.
 */
const vtt = "WEBVTT\n\n00:00:01.000 --> 00:00:02.500\nTom &amp; <i>Ana</i>\n";
/**
 * Tests add files of their own here, so their names must not clash with film.mp4 and a.srt.
 */
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-gateway-"));
  await writeFile(join(folder, "film.mp4"), film);
  await writeFile(join(folder, "a.srt"), srt);
});
afterAll(() => rm(folder, { recursive: true }));
// Also runs after a failed test; otherwise its faked clock would stay in place for the tests that
// follow.
afterEach(() => void vi.useRealTimers());

/**
 * Doesn't look at the status: the body of an error answer comes back as text too.
 */
const textAt = async (url: string | URL) => (await fetch(url)).text();

test("a file is served in ranges on the network address, and nothing else is", async () => {
  await using gateway = startGateway(folder);
  // Both ways to name the file have to give the same bytes, type and headers.
  for (const source of [join(folder, "film.mp4"), "fd://7/film.mp4"]) {
    const { sessionId, url } = await gateway.command("expose", exposedFile(source));
    expect(new URL(url).hostname).toBe(lanAddress);
    const part = await fetch(url, { headers: { range: "bytes=1000-1009" } });
    const headers = ["content-range", "content-type", "access-control-allow-origin"];
    expect([part.status, ...headers.map((name) => part.headers.get(name))]).toEqual([
      206,
      "bytes 1000-1009/5000",
      "video/mp4",
      "*",
    ]);
    // The end of a range counts as part of it, the end of `subarray` doesn't: 1000-1009 are the
    // ten bytes of subarray(1000, 1010).
    expect(Buffer.from(await part.arrayBuffer())).toEqual(film.subarray(1000, 1010));
    // Without a range the answer is 200 and tells the length of the whole film.
    const head = await fetch(url, { method: "HEAD" });
    expect([head.status, head.headers.get("content-length")]).toEqual([200, "5000"]);
    // Resolved against the address of the film: its folder, the folder above, a subtitle that this
    // command didn't name, and a file that does lie beside the film on disk but was not exposed.
    for (const other of [".", "..", "l/subtitle-0", "a.srt"])
      expect((await fetch(new URL(other, url))).status).toBe(404);
    expect(await gateway.command("release", { sessionId })).toEqual({});
    // With its only session released, the gateway gives no HTTP answer at all. Where another
    // session is still there, as in the test with the clock below, the ended one answers 404.
    await expect(fetch(url)).rejects.toThrow();
  }
  // The path lies outside the folder that the gateway was started with.
  const refused = await gateway.command("expose", exposedFile("/etc/passwd"));
  expect(refused.failed).toBe("originFailed");
});

test("a playlist that a torrent saved is no film for a receiver, which would ask for all that it names", async () => {
  const saved = join(folder, `btih_${"a".repeat(40)}`);
  await mkdir(saved);
  // The name says MP4 and the content is an HLS playlist, so the refusal can only come from
  // reading the file.
  await writeFile(join(saved, "list.mp4"), "#EXTM3U\n#EXTINF:4,\nhttp://192.168.1.1/restart?now=1\n#EXT-X-ENDLIST\n");
  await writeFile(join(saved, "film.mp4"), film);
  await using gateway = startGateway(folder);
  expect((await gateway.command("expose", exposedFile(join(saved, "list.mp4")))).failed).toBe("notMedia");
  // The counterpart: a real film in the same folder is accepted, so it isn't the place that is
  // refused.
  const { url } = await gateway.command("expose", exposedFile(join(saved, "film.mp4")));
  expect((await fetch(url)).status).toBe(200);
});

test("what nobody steers any more ends half an hour after the receiver's last question; what is steered stays", async () => {
  // Only the interval and the date are faked. `setTimeout` stays real, so that network code and
  // the requests of this test go on while the clock jumps.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  await using gateway = startGateway(folder);
  const expose = () => gateway.command("expose", exposedFile(join(folder, "film.mp4")));
  const [steered, left] = [await expose(), await expose()];
  await gateway.command("leave", left);
  vi.advanceTimersByTime(25 * 60_000);
  // This question at minute 25 starts the half hour anew. At minute 50 only 25 minutes have passed
  // since, so the film is still there; without it the session would have been idle for 50.
  await textAt(left.url);
  vi.advanceTimersByTime(25 * 60_000);
  expect((await fetch(left.url, { method: "HEAD" })).status).toBe(200);
  // Now it is minute 81, and the last question is more than half an hour old.
  vi.advanceTimersByTime(31 * 60_000);
  expect((await fetch(left.url)).status).toBe(404);
  expect(await gateway.command("adopt", left)).toMatchObject({ failed: "unknownSession" });
  // Nobody has asked for this film in 81 minutes, but it was never left, so its session still
  // exists.
  expect(await gateway.command("adopt", steered)).toEqual({});
});

test("a device that opens connections without end gets no more than a few", async () => {
  await using gateway = startGateway(folder);
  const { url } = await gateway.command("expose", exposedFile(join(folder, "film.mp4")));
  const { hostname, port } = new URL(url);
  // The empty listener is needed: a refused connection may be reset, and an `error` event that
  // nobody listens to would be thrown.
  const sockets = Array.from({ length: 100 }, () => connect(Number(port), hostname).on("error", () => {}));
  const isOpen = (socket: Socket) => !socket.closed;
  // Polled, because the sockets learn only after a while that they were closed. Of the 100, 64 may
  // stay.
  await expect.poll(() => sockets.filter(isOpen).length).toBe(64);
  for (const socket of sockets) socket.destroy();
  // The places become free once the gateway has noticed the closed sockets. Until then a request
  // may fail, which counts as not yet rather than as a failed test.
  await expect
    .poll(() =>
      textAt(url).then(
        ({ length }) => length > 0,
        () => false,
      ),
    )
    .toBe(true);
});

test("an old subtitle reaches the receiver in the letters of its language, which its name doesn't tell", async () => {
  // As Latin-1 each of the three characters becomes one byte: CF F0 E8. That isn't valid UTF-8,
  // reads as "Ïðè" in a Western encoding and as "При" in Windows-1251, so the language given below
  // has to decide.
  await writeFile(join(folder, "old.srt"), Buffer.from(srt.replace("Ana", "\xcf\xf0\xe8"), "latin1"));
  await using gateway = startGateway(folder);
  const { resourceBaseUrl } = await gateway.command(
    "expose",
    exposedFile(join(folder, "film.mp4"), {
      localResources: { "subtitle-0": join(folder, "old.srt") },
      subtitleLanguages: { "subtitle-0": "ru" },
    }),
  );
  expect(await (await fetch(`${resourceBaseUrl}/l/subtitle-0`)).text()).toBe(vtt.replace("Ana", "При"));
});

test("subtitles of any kind reach the receiver as WebVTT", async () => {
  // Gets two entries for each request, the referer and the authorization.
  const asked: unknown[] = [];
  await using site = await listen((request, response) => {
    asked.push(request.headers.referer, request.headers.authorization);
    response.end(request.url === "/a.srt" ? srt : "<html>");
  });
  await using gateway = startGateway(folder);
  const { resourceBaseUrl } = await gateway.command(
    "expose",
    exposedFile(join(folder, "film.mp4"), {
      localResources: { "subtitle-1": join(folder, "a.srt") },
      remoteSubtitles: [`${site.origin}/a.srt`, `${site.origin}/page`, "file:///etc/passwd"],
      headers: { Referer: "https://site.example/", Authorization: "secret" },
    }),
  );
  // The receiver asks for a remote subtitle by its whole address, written as base64url so that it
  // fits into one step of the path.
  const remote = (address: string) => `${resourceBaseUrl}/r/${Buffer.from(address).toString("base64url")}`;
  for (const url of [`${resourceBaseUrl}/l/subtitle-1`, remote(`${site.origin}/a.srt`)]) {
    const answer = await fetch(url);
    expect([answer.headers.get("content-type"), await answer.text()]).toEqual(["text/vtt; charset=utf-8", vtt]);
  }
  // One request has reached the site, as the local subtitle needs none. It carried the referer of
  // the film, but not the authorization.
  expect(asked).toEqual(["https://site.example/", undefined]);
  // In turn: a listed address that answers with HTML, an address that differs from a listed one by
  // its query, a listed address that isn't on the web, and a local name that wasn't given.
  const nothing = [
    remote(`${site.origin}/page`),
    remote(`${site.origin}/a.srt?other`),
    remote("file:///etc/passwd"),
    `${resourceBaseUrl}/l/subtitle-0`,
  ];
  for (const url of nothing) expect((await fetch(url)).ok).toBe(false);
  // Four entries are two requests: the subtitle from before and a single one here. So the listed
  // page and the unlisted query can't both have been asked for.
  expect(asked).toHaveLength(4);
});

/**
 * Mixes relative addresses with a path from the root of the site, and has two sounds and a
 * subtitle, so that leaving some out can be seen.
 */
const master = `#EXTM3U
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="hi",NAME="Español",LANGUAGE="es",DEFAULT=YES,URI="es.m3u8"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="hi",NAME="English",LANGUAGE="en",URI="en.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Español",LANGUAGE="es",URI="es-text.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=2000000,AUDIO="hi",SUBTITLES="s"
/video/high.m3u8
`;
/**
 * The key has no ticket in its address, unlike the parts, and one part is a byte range that must
 * survive the rewriting.
 */
const media = `#EXTM3U
#EXT-X-TARGETDURATION:4
#EXT-X-MEDIA-SEQUENCE:7
#EXT-X-KEY:METHOD=AES-128,URI="key"
#EXTINF:4,
a.ts?sign=1
#EXTINF:4,
#EXT-X-BYTERANGE:100@0
b.ts?sign=1
#EXT-X-ENDLIST
`;

/** A site that serves only those who come from its own page with a good ticket. */
function guardedSite(site: { ticket: string }): Answer {
  // The ticket is read from the object at each request, so a test can let it run out while the
  // server is running.
  return (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, "http://site");
    if (request.headers.referer !== "https://site.example/") return response.writeHead(403).end();
    // Needs the referer but no ticket: whoever reads the master playlist again gets addresses with
    // the present one.
    if (pathname === "/film.m3u8") return response.end(master.replaceAll(".m3u8", `.m3u8?sign=${site.ticket}`));
    // The key is exempt because the playlist names it without a ticket.
    if (searchParams.get("sign") !== site.ticket && pathname !== "/video/key") return response.writeHead(403).end();
    if (pathname.endsWith(".m3u8")) return response.end(media.replaceAll("sign=1", `sign=${site.ticket}`));
    return send(film)(request, response);
  };
}

const headers = { Referer: "https://site.example/" };

test("an HLS film that wants its headers comes with the chosen sound only, and keeps its address when renewed", async () => {
  const site = { ticket: "1" };
  await using origin = await listen(guardedSite(site));
  await using gateway = startGateway();
  const source = exposedAddress(`${origin.origin}/film.m3u8`, { headers, isHls: true, inspectHls: true });
  const tracks = await gateway.command("inspectHlsTracks", source);
  expect(tracks).toMatchObject({
    audioTracks: [
      { language: "es", isDefault: true },
      { label: "English", isDefault: false },
    ],
    subtitleTracks: [{ label: "Español" }],
    hlsSegmentFormat: "ts",
    hlsVideoSegmentFormat: "mpeg2_ts",
  });
  // The second sound, which isn't the default, so that the choice is visible in the playlist.
  const audioTrackId = tracks.audioTracks[1].id;
  const { sessionId, url } = await gateway.command("expose", { ...source, audioTrackId, disableHlsSubtitles: true });
  const first = await textAt(url);
  // Neither the Spanish sound nor the Spanish subtitle is left.
  expect(first.match(/NAME="[^"]*"/g)).toEqual(['NAME="English"']);
  expect(first).not.toContain("SUBTITLES");
  // An address of the site left in the text would make the receiver ask there itself, without the
  // referer that the site demands.
  expect(first).not.toContain(origin.origin);

  // The address of the only variant is the last line of the master playlist.
  const video = first.trim().split("\n").at(-1)!;
  const playlist = await textAt(new URL(video, url));
  const parts = playlist.split("\n").filter((line) => line !== "" && !line.startsWith("#"));
  expect(playlist).toContain("#EXT-X-BYTERANGE:100@0");
  const partAt = (part: string) => fetch(new URL(part, url), { headers: { range: "bytes=10-19" } });
  expect(Buffer.from(await (await partAt(parts[0]!)).arrayBuffer())).toEqual(film.subarray(10, 20));
  expect((await fetch(new URL(/URI="([^"]*)"/.exec(playlist)![1]!, url))).status).toBe(200);

  // The ticket runs out: the receiver waits, the application hears of it and brings another one
  site.ticket = "2";
  // Not awaited: the site answers the old ticket with 403, and the gateway keeps this request open
  // until the renewal below.
  const waiting = partAt(parts[1]!);
  // The number 0 marks a message that answers no command; the page learns from it which session
  // needs a new address.
  await expect
    .poll(() => gateway.page.answers.at(-1)?.message)
    .toMatchObject({
      requestId: 0n,
      errorCode: "originAuthorizationFailed",
      payloadJson: JSON.stringify({ sessionId, statusCode: 403 }),
    });
  const renewed = { sessionId, source: `${origin.origin}/film.m3u8?new`, headers };
  // The same address and headers a second time change nothing, and the outcome says so.
  expect(await gateway.command("renew", renewed)).toEqual({ status: "applied" });
  expect(await gateway.command("renew", renewed)).toEqual({ status: "unchanged" });
  // The receiver sees only a slow answer, not the 403 in between. The address it got before the
  // renewal also goes on working, as the next line checks.
  expect((await waiting).status).toBe(206);
  expect((await partAt(parts[0]!)).status).toBe(206);
  await gateway.command("release", { sessionId });
  expect(await gateway.command("renew", renewed)).toMatchObject({ failed: "unknownSession" });
});

test("a manifest that the application has read is not fetched again; a source that can't be read is refused", async () => {
  const asked: string[] = [];
  await using origin = await listen((request, response) => {
    asked.push(request.url!);
    if (request.url === "/page") return response.end("<!doctype html><title>Gone</title>");
    return response.writeHead(request.url === "/gone" ? 404 : 403).end();
  });
  await using gateway = startGateway();
  const known = { preloadedManifest: master, preloadedManifestUrl: `${origin.origin}/film.m3u8`, isHls: true };
  const { url } = await gateway.command("expose", exposedAddress(`${origin.origin}/film.m3u8`, known));
  // The list is still empty after the playlist was read, so neither exposing nor serving it asked
  // the site.
  expect([await textAt(url), asked]).toEqual([expect.stringContaining("#EXTM3U"), []]);
  const fault = async (path: string) =>
    (await gateway.command("preflight", exposedAddress(origin.origin + path))).failed;
  // 403 asks for new authorization, 404 is a plain failure, and an HTML page that arrives with 200
  // is no media.
  expect([await fault("/secret"), await fault("/gone"), await fault("/page")]).toEqual([
    "originAuthorizationFailed",
    "originFailed",
    "notMedia",
  ]);
  // Nothing is expected to listen on port 1, so here the connection fails instead of the answer.
  expect((await gateway.command("preflight", exposedAddress("http://127.0.0.1:1/"))).failed).toBe("originFailed");
});

test("a DASH film is asked for here in all its parts", async () => {
  // Both sites answer with their name and the path they were asked for, which shows where a
  // request ended up.
  await using cdn = await listen((request, response) => void response.end(`cdn ${request.url}`));
  // The parts are relative to a base that is itself relative, while the initialization lies on
  // another site and has both an escaped ampersand and a placeholder.
  const manifest = `<MPD type="static"><Period><AdaptationSet><BaseURL>video/</BaseURL>
    <SegmentTemplate media="$Number%03d$.m4s" initialization="${cdn.origin}/i.mp4?a=1&amp;b=$Bandwidth$"/>
    </AdaptationSet></Period></MPD>`;
  await using origin = await listen((request, response) => {
    if (request.headers.referer !== "https://site.example/") return response.writeHead(403).end();
    return response.end(request.url === "/a/film.mpd" ? manifest : `site ${request.url}`);
  });
  await using gateway = startGateway();
  const args = exposedAddress(`${origin.origin}/a/film.mpd`, { headers });
  const { url, gatewayMimeType } = await gateway.command("expose", args);
  const text = await textAt(url);
  expect([gatewayMimeType, text.includes(origin.origin), text.includes(cdn.origin)]).toEqual([
    "application/dash+xml",
    false,
    false,
  ]);
  // The outer base was added in front of the period and leads to the gateway; the inner one is
  // still the "video/" of the manifest and goes on from it.
  const [outer, inner] = [...text.matchAll(/<BaseURL>([^<]*)</g)].map((match) => match[1]!);
  expect(outer).toContain(new URL(url).origin);
  const base = new URL(inner!, outer);
  expect(await textAt(new URL("001.m4s", base))).toBe("site /a/video/001.m4s");
  const initialization = /initialization="([^"]*)"/.exec(text)![1]!;
  // The player fills in the placeholder, so its dollar signs must not be percent-encoded.
  expect(initialization).toContain("b=$Bandwidth$");
  // Does what a player does: undoes the XML escape, puts 5 in place of the bandwidth and asks. The
  // query has to reach the other site whole.
  expect(await textAt(new URL(initialization.replace("&amp;", "&").replace("$Bandwidth$", "5"), base))).toBe(
    "cdn /i.mp4?a=1&b=5",
  );
});
