import { existsSync } from "node:fs";
import { mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { downloadFaults } from "../../../src/shared/downloads/download_faults.ts";
import { type LineWatch, steadyLine } from "../../../src/shared/line_watch.ts";
import type { FromCore } from "../../../src/shared/messages/index.ts";
import { describeMedia } from "../../media/converter/describe_tracks.ts";
import { MediaInput } from "../../media/converter/media_input.ts";
import { type Answer, send } from "../../media/testing/served_media.ts";
import { makeTestMedia } from "../../media/testing/test_media.ts";
import { FilmsFirst } from "../../web/films_first.ts";
import { type JobClient, jobClient } from "../testing/job_client.ts";
import { type WebService, webService } from "../testing/web_service.ts";
import { createDownloads, type Downloads } from "./index.ts";

const seconds = 8;
const pieceCount = 20;
let folder: string;
let film: Buffer;
let plain: Buffer;

let workRoot: string;
let service: WebService;
let pages: Map<string, (request: IncomingMessage, response: ServerResponse) => void>;
let downloads: Downloads;
let line: LineWatch;
let films: FilmsFirst;
let page: JobClient<"MediaDownloadCommand">;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-downloads-"));
  const media = { seconds, video: { codec: "libx264" }, audio: [{ codec: "aac", language: "spa" }] } as const;
  film = await readFile(await makeTestMedia({ ...media, audio: [...media.audio], path: join(folder, "film.ts") }));
  plain = await readFile(await makeTestMedia({ ...media, audio: [...media.audio], path: join(folder, "film.mp4") }));
  // Long enough for several connections
  const padding = Buffer.alloc(20 * 1024 * 1024);
  padding.writeUInt32BE(padding.length);
  padding.write("free", 4);
  plain = Buffer.concat([plain, padding]);
});
afterAll(() => rm(folder, { recursive: true }));

beforeEach(async () => {
  workRoot = await mkdtemp(join(folder, "work-"));
  pages = new Map();
  for (let piece = 0; piece < pieceCount; piece++) {
    const size = Math.ceil(film.length / 188 / pieceCount) * 188;
    for (const name of ["v", "a", "b"]) {
      pages.set(`/${name}${piece}.ts`, send(film.subarray(piece * size, (piece + 1) * size)));
    }
  }
  service = await webService((address, response, request) => {
    const answer = pages.get(address.pathname);
    if (answer) answer(request, response);
    else response.writeHead(404).end();
  });
  line = steadyLine;
  const askedLine: LineWatch = { isGone: (address) => line.isGone(address), back: () => line.back() };
  films = new FilmsFirst();
  downloads = createDownloads({ workRoot, line: askedLine, films });
  page = jobClient(downloads.handlers);
});
afterEach(async () => {
  films.close();
  await downloads.close();
  await service.close();
});

/** A busy machine takes its time to begin a process. */
const until = (check: () => unknown) => vi.waitFor(check);
const playlist = (name: string, more = "#EXT-X-ENDLIST") =>
  `#EXTM3U\n${Array.from({ length: pieceCount }, (_, piece) => `#EXTINF:0.4,\n${name}${piece}.ts\n`).join("")}${more}`;
const at = (path: string) => join(workRoot, "one", path);
const hls = (path: string, selector: string, name: string, hlsManifest = playlist(name)) => ({
  path: at(path),
  role: selector === "none" ? "subtitle" : selector === "audio" ? "audio" : "video",
  selector,
  fileName: path,
  hlsPlaylistUrl: `${service.url}/list.m3u8`,
  hlsManifest,
});
const file = (path: string, url: string, role = "video", selector = "all") => ({
  path: at(path),
  role,
  selector,
  fileName: path,
  sources: [{ url: `${service.url}${url}`, rangeStart: null, rangeLength: null }],
});
const plan = (artifacts: object[], more: object = {}) => ({
  taskId: "one",
  outputPath: at("Film.mp4"),
  outputFileName: "Film.mp4",
  mux: true,
  reuseExistingArtifacts: true,
  artifacts,
  ...more,
});

type Event = FromCore["MediaDownloadEvent"];
const events = (client = page) => client.answers.map(({ message }) => message as Event);
async function run(task: object, client = page): Promise<Event> {
  const command = { taskId: 7n, command: "start", payload: JSON.stringify(task) };
  await downloads.handlers.MediaDownloadCommand(command, client.connection);
  const ends = events(client).filter(({ status }) => /^(completed|failed|cancelled)$/.test(status));
  expect(ends).toHaveLength(1);
  return events(client).at(-1)!;
}
const cancel = () =>
  downloads.handlers.MediaDownloadCommand(
    { taskId: 8n, command: "cancel", payload: '{"taskId":"one"}' },
    page.connection,
  );

async function describeFile(path: string) {
  const input = await MediaInput.openFile(path);
  const { durationMs, video, audio, subtitles } = describeMedia(input);
  await input.close();
  const codecs = [...video, ...audio, ...subtitles].map(({ codec }) => codec);
  const names = [...audio, ...subtitles].map(({ label, language }) => [label, language]);
  const forced = subtitles.map((subtitle) => subtitle.forced);
  return { codecs, names, forced, seconds: Math.round((durationMs ?? 0) / 1000) };
}

test("a film in pieces is paused and goes on with what is there, until it is one file of all tracks", async () => {
  const task = plan([hls("video.ts", "video", "v"), hls("audio_0.ts", "audio", "a"), hls("audio_1.ts", "audio", "b")]);
  // Holds the download in the middle of the first sound
  const held = pages.get("/a9.ts")!;
  pages.set("/a9.ts", () => {});
  const first = run(task);
  await until(() => expect(service.asked.filter((path) => path.startsWith("/a"))).toHaveLength(pieceCount));
  await until(async () => expect(await readdir(at(""))).toContain(`audio_0.ts.${pieceCount - 1}.tmp`));
  await cancel();
  expect((await first).status).toBe("cancelled");
  expect(await readdir(at(""))).not.toContain("audio_0.ts");

  pages.set("/a9.ts", held);
  service.asked.length = 0;
  const next = jobClient(downloads.handlers);
  expect(await run(task, next)).toMatchObject({ status: "completed", taskId: 7n });
  expect(service.asked.filter((path) => !path.startsWith("/b"))).toEqual(["/a9.ts"]);
  expect(await describeFile(at("Film.mp4"))).toMatchObject({
    codecs: ["avc1.4d400c", "mp4a.40.2", "mp4a.40.2"],
    seconds,
  });
  const order = [...new Set(events(next).map(({ status }) => status))];
  expect(order).toEqual(["started", "sizing", "sized", "progress", "verifying", "mux_waiting", "muxing", "completed"]);
  expect(JSON.parse(events(next).at(-1)!.progressJson)).toEqual({
    completedResources: 3,
    totalResources: 3,
    waitsFor: null,
  });
});

test("a file is continued at the byte where the line broke", async () => {
  let sent = 0;
  pages.set("/film.mp4", (request, response) => {
    const end = response.end.bind(response);
    response.end = ((content?: Buffer) => {
      if (!content || content.length < 3_000_000) return end(content);
      sent += 2_000_000;
      return response.write(content.subarray(0, 2_000_000), () => setTimeout(() => response.destroy(), 20));
    }) as typeof response.end;
    send(plain)(request, response);
  });
  const task = plan([file("Film.mp4", "/film.mp4")], { mux: false });
  expect(await run(task)).toMatchObject({ status: "completed", downloadedBytes: BigInt(plain.length) });
  expect(plain.equals(await readFile(at("Film.mp4")))).toBe(true);
  expect(sent).toBeLessThan(plain.length);
  expect(events().map(({ status }) => status)).toContain("retrying");
});

test("a server that knows no ranges still gives the right bytes", async () => {
  pages.set("/film.mp4", (_, response) => response.end(plain));
  const task = plan([file("Film.mp4", "/film.mp4")], { mux: false });
  expect((await run(task)).status).toBe("completed");
  expect(plain.equals(await readFile(at("Film.mp4")))).toBe(true);
});

const answer =
  (status: number, text = "") =>
  (_: IncomingMessage, response: ServerResponse) => {
    response.writeHead(status).end(text);
  };
const html = "<!DOCTYPE html><title>Log in</title>";

test("without a line a download waits with its pieces, whatever answers in the server's name", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  line = { isGone: async (address) => address === `${service.url}/v9.ts`, back: () => promise };
  const held = pages.get("/v9.ts")!;
  pages.set("/v9.ts", answer(200, html));
  const ended = run(plan([hls("video.ts", "all", "v")]));
  await until(() =>
    expect(
      events()
        .map(({ progressJson }) => progressJson)
        .join(),
    ).toContain('"waitsFor":"connection"'),
  );
  pages.set("/v9.ts", held);
  line = steadyLine;
  resolve();
  expect((await ended).status).toBe("completed");
  expect(service.asked.filter((path) => path !== "/v9.ts")).toHaveLength(pieceCount - 1);
});

test.each<[string, () => Answer]>([
  ["a login page", () => answer(200, html)],
  ["a login page that can be had in parts", () => send(Buffer.from(html))],
  [
    "a login page, but only after the first answer",
    () => {
      const answers = [send(plain)];
      return (request, response) => (answers.pop() ?? answer(200, html))(request, response);
    },
  ],
  ["an excuse", () => answer(200, "Forbidden")],
  ["an excuse without a length", () => (_, response) => void response.write("Forbidden", () => response.end())],
])("a paused file keeps what it has when %s comes in its place", async (_, excuse) => {
  const task = plan([file("Film.mp4", "/film.mp4")], { mux: false });
  let isHeld = true;
  let sent = 0;
  const page: Answer = send(plain, (response, content) => {
    const part = isHeld ? content.subarray(0, Math.ceil(content.length / 2)) : content;
    sent += part.length;
    response.write(part, () => isHeld || response.end());
  });
  pages.set("/film.mp4", page);
  const paused = run(task);
  await until(() => expect(events().at(-1)!.downloadedBytes).toBeGreaterThan(plain.length * 0.4));
  await cancel();
  await paused;

  pages.set("/film.mp4", excuse());
  expect(await run(task, jobClient(downloads.handlers))).toMatchObject({ status: "failed", note: "not_media" });
  [isHeld, sent] = [false, 0];
  pages.set("/film.mp4", page);
  expect((await run(task, jobClient(downloads.handlers))).status).toBe("completed");
  expect(plain.equals(await readFile(at("Film.mp4")))).toBe(true);
  expect(sent).toBeLessThan(plain.length * 0.7);
});

test("a download waits in the middle of a file while a film needs the line, and loses nothing by it", async () => {
  let sent = 0;
  pages.set("/film.mp4", (request, response) => {
    const write = response.end.bind(response);
    response.end = ((content?: Buffer) => {
      // Slow enough to be caught in the middle
      const next = (at: number) => {
        if (response.destroyed) return;
        if (!content || at >= content.length) return void write();
        sent += Math.min(65_536, content.length - at);
        response.write(content.subarray(at, at + 65_536), () => setTimeout(next, 5, at + 65_536));
      };
      next(0);
    }) as typeof response.end;
    send(plain)(request, response);
  });
  const ended = run(plan([file("Film.mp4", "/film.mp4")], { mux: false }));
  const waits = () => JSON.parse(events().at(-1)?.progressJson ?? "{}").waitsFor;
  await until(() => expect(events().at(-1)!.downloadedBytes).toBeGreaterThan(500_000n));
  films.tellPlayer("one", "http://films.example/a.mp4", "short");
  await until(() => expect(waits()).toBe("player"));
  const { downloadedBytes } = events().at(-1)!;
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect([events().at(-1)!.downloadedBytes, waits()]).toEqual([downloadedBytes, "player"]);
  films.tellPlayer("one", "http://films.example/a.mp4", "full");
  expect(await ended).toMatchObject({ status: "completed", downloadedBytes: BigInt(plain.length) });
  expect(plain.equals(await readFile(at("Film.mp4")))).toBe(true);
  expect(sent).toBeLessThan(plain.length * 1.2);
});

/** The same for whoever plays it, but other bytes. */
const otherwise = (piece: Buffer) => {
  const nothing = Buffer.alloc(188, 0xff);
  nothing.set([0x47, 0x1f, 0xff, 0x10]);
  return Buffer.concat([nothing, piece.subarray(0, -188)]);
};
const contentOf = (piece: number) => {
  const size = Math.ceil(film.length / 188 / pieceCount) * 188;
  return film.subarray(piece * size, (piece + 1) * size);
};
const named = (name: string, answer: Answer): Answer => {
  return (request, response) => answer(request, response.setHeader("etag", name));
};
/** Runs until these pieces stand still in their middle and all before them are joined, and pauses. */
async function pauseIn(task: object, [first, ...others]: [number, ...number[]]): Promise<void> {
  const before = new Map(pages);
  for (const piece of [first, ...others]) {
    pages.set(`/v${piece}.ts`, (request, response) => {
      response.end = ((content: Buffer) => response.write(content.subarray(0, content.length / 2))) as never;
      before.get(`/v${piece}.ts`)!(request, response);
    });
  }
  const paused = run(task, jobClient(downloads.handlers));
  await until(async () => {
    const log = await readFile(at("video.ts.resume.json"), "utf8");
    expect(log.match(/"joined"/g)).toHaveLength(first);
    for (const piece of [first, ...others]) {
      expect((await readFile(at(`video.ts.${piece}.part.tmp`))).length).toBeGreaterThan(0);
    }
  });
  await cancel();
  await paused;
  pages = before;
}

test.each<[string, () => { wanted?: string; changed?: number[] } | Promise<void>]>([
  ["nothing happened", async () => {}],
  [
    "the server got another file in place of a piece",
    () => {
      pages.set("/v9.ts", named("new", send(otherwise(contentOf(9)))));
      return { changed: [9] };
    },
  ],
  [
    "the server forgot how to send a part",
    async () => {
      pages.set(
        "/v9.ts",
        named("v9", (_, response) => response.end(contentOf(9))),
      );
    },
  ],
  [
    "the server sends more than the part that is missing",
    async () => {
      const headers = { "content-range": `bytes 0-${contentOf(9).length - 1}/${contentOf(9).length}` };
      pages.set(
        "/v9.ts",
        named("v9", (_, response) => response.writeHead(206, headers).end(contentOf(9))),
      );
    },
  ],
  [
    "the server is out of order for a moment",
    async () => {
      const answers = [named("v9", answer(503, html)), named("page", answer(200, html)), pages.get("/v9.ts")!];
      pages.set("/v9.ts", (request, response) =>
        (answers.length > 1 ? answers.shift()! : answers[0]!)(request, response),
      );
    },
  ],
  [
    "the last line of the log was cut off",
    async () => {
      const path = at("video.ts.resume.json");
      const log = await readFile(path, "utf8");
      await writeFile(path, log.slice(0, -5));
    },
  ],
  ["the addresses have new passes", () => ({ wanted: playlist("v").replaceAll(".ts", ".ts?pass=2") })],
  [
    "another quality is wanted",
    () => {
      for (let piece = 0; piece < pieceCount; piece++) pages.set(`/w${piece}.ts`, send(otherwise(contentOf(piece))));
      return {
        wanted: playlist("w").replaceAll("w15.ts", "v15.ts"),
        changed: [...Array(pieceCount).keys()].filter((piece) => piece !== 15),
      };
    },
  ],
])("a paused download goes on to the right bytes when %s", async (_, happen) => {
  for (let piece = 0; piece < pieceCount; piece++) {
    pages.set(`/v${piece}.ts`, named(`v${piece}`, send(contentOf(piece))));
  }
  const task = (manifest = playlist("v")) =>
    plan([hls("video.ts", "all", "v", manifest)], { mux: false, outputPath: at("video.ts") });
  await pauseIn(task(), [9, 15]);
  const { wanted, changed = [] } = (await happen()) ?? {};
  service.asked.length = 0;
  await pauseIn(task(wanted), [15]);
  expect((await run(task(wanted))).status).toBe("completed");
  const right = Array.from({ length: pieceCount }, (_, piece) => {
    return changed.includes(piece) ? otherwise(contentOf(piece)) : contentOf(piece);
  });
  expect(Buffer.concat(right).equals(await readFile(at("video.ts")))).toBe(true);
  if (changed.length < 2) expect(service.asked.filter((path) => /^\/v[0-7]\.ts/.test(path))).toEqual([]);
});

test("a film that begins to count anew in the middle goes on", async () => {
  const twice = playlist("v", "#EXT-X-DISCONTINUITY\n") + playlist("a").replace("#EXTM3U\n", "");
  expect((await run(plan([hls("video.ts", "all", "v", twice)]))).status).toBe("completed");
  expect(await describeFile(at("Film.mp4"))).toMatchObject({ seconds: 2 * seconds });
});

describe("a film of MP4 pieces that tells its beginning twice", () => {
  const seconds = 2;
  let beginning: number;
  let pieces: Buffer;
  beforeAll(async () => {
    const path = join(folder, "pieces.mp4");
    const format = { movflags: "frag_keyframe+empty_moov+default_base_moof" };
    const sound = { codec: "aac", language: "spa" } as const;
    pieces = await readFile(
      await makeTestMedia({ path, seconds, video: { codec: "libx264" }, audio: [sound], format }),
    );
    // The index at the end belongs to no piece
    pieces = pieces.subarray(0, pieces.lastIndexOf("mfra") - 4);
    beginning = pieces.indexOf("moof") - 4;
  });
  const part = (name: string) =>
    `#EXT-X-MAP:URI="${name}",BYTERANGE="${beginning}@0"\n#EXTINF:2,\n#EXT-X-BYTERANGE:${pieces.length - beginning}@${beginning}\n${name}\n`;
  const film = () => plan([hls("video.mp4", "all", "", `#EXTM3U\n${part("1.mp4")}${part("2.mp4")}#EXT-X-ENDLIST`)]);

  test("is saved whole when both are the same", async () => {
    pages.set("/1.mp4", send(pieces)).set("/2.mp4", send(pieces));
    expect((await run(film())).status).toBe("completed");
    expect(await describeFile(at("Film.mp4"))).toMatchObject({ seconds: 2 * seconds });
  });

  test("is refused when they differ", async () => {
    const other = Buffer.from(pieces);
    other[beginning - 1]! ^= 1;
    pages.set("/1.mp4", send(pieces)).set("/2.mp4", send(other));
    expect((await run(film())).note).toBe("not_mergeable");
  });
});

test.each([
  ["nothing while no piece is whole", 0, 0],
  ["a guess from the first whole one on", 1, pieceCount],
])("the size of a film without a known rate is %s", async (_, whole, times) => {
  for (let piece = whole; piece < pieceCount; piece++) {
    const size = contentOf(piece).length;
    pages.set(`/v${piece}.ts`, (_, response) => void response.write(contentOf(piece).subarray(0, size / 2)));
  }
  const end = run(plan([hls("video.ts", "all", "v")]));
  const wanted = BigInt(times * contentOf(0).length);
  await until(() => {
    const { downloadedBytes, totalBytes } = events().at(-1)!;
    expect([downloadedBytes > contentOf(0).length, totalBytes]).toEqual([true, wanted]);
  });
  await cancel();
  await end;
});

test("a film knows the names and languages of its tracks", async () => {
  pages.set("/0.vtt", (_, response) => response.end("WEBVTT\n\n00:01.000 --> 00:02.000\nHola\n"));
  const named = (resource: object, name: string | null, language: string | null, isForced = false) => ({
    ...resource,
    names: { name, language, isForced },
  });
  const task = plan([
    hls("video.ts", "video", "v"),
    named(hls("audio_0.ts", "audio", "a"), "Español (Latino)", "es-419"),
    named(hls("audio_1.ts", "audio", "b"), null, "EN_us"),
    named(hls("audio_2.ts", "audio", "b"), "Comentarios", null),
    named(file("subtitle_0.mp4", "/0.vtt", "muxSubtitle", "text"), "Carteles", "pt", true),
  ]);
  expect((await run(task)).status).toBe("completed");
  expect(await describeFile(at("Film.mp4"))).toMatchObject({
    names: [
      ["Español (Latino)", "spa"],
      [null, "eng"],
      ["Comentarios", "spa"],
      ["Carteles", "por"],
    ],
    forced: [true],
  });
});

test("a server that refuses several connections is asked over fewer", async () => {
  let open = 0;
  for (const [path, send] of pages) {
    pages.set(path, (request, response) => {
      if (open >= 2) return response.writeHead(path.startsWith("/v1") ? 403 : 503).end();
      open++;
      setTimeout(
        () =>
          send(
            request,
            response.once("finish", () => open--),
          ),
        10,
      );
    });
  }
  expect((await run(plan([hls("video.ts", "all", "v")]))).status).toBe("completed");
});

test("subtitles in pieces become one file, others a track of the film", async () => {
  const cue = (start: string, text: string) => `00:0${start}.000 --> 00:0${start}.900\n${text}`;
  const head = (seconds: number) => `WEBVTT\nX-TIMESTAMP-MAP=MPEGTS:${900_000 + seconds * 90_000},LOCAL:00:00:00.000`;
  pages.set("/0.vtt", (_, response) => response.end(`${head(0)}\n\n${cue("1", "Hola")}\n\n${cue("3", "Adiós")}\n`));
  pages.set("/1.vtt", (_, response) => response.end(`${head(0)}\n\n${cue("3", "Adiós")}\n`));
  pages.set("/2.vtt", (_, response) => response.end(`${head(4)}\r\n\r\n${cue("1", "Fin")}\r\n`));
  const list = "#EXTM3U\n#EXTINF:2,\n0.vtt\n#EXTINF:2,\n1.vtt\n#EXTINF:2,\n2.vtt\n#EXT-X-ENDLIST";
  const task = plan([
    hls("video.ts", "all", "v"),
    file("subtitle_0.mp4", "/0.vtt", "muxSubtitle", "text"),
    hls("subtitles/es.vtt", "none", "", list),
  ]);
  expect((await run(task)).status).toBe("completed");
  expect(await readFile(at("subtitles/es.vtt"), "utf8")).toBe(
    `WEBVTT\n\n${cue("1", "Hola")}\n\n${cue("3", "Adiós")}\n\n00:00:05.000 --> 00:00:05.900\nFin\n`,
  );
  expect((await describeFile(at("Film.mp4"))).codecs).toEqual(["avc1.4d400c", "mp4a.40.2", "mov_text"]);
});

test.each<[string, keyof typeof downloadFaults, () => object | Promise<object>]>([
  ["an encrypted playlist", "encrypted", () => withVideo(playlist("v", '#EXT-X-KEY:METHOD=AES-128,URI="k"'))],
  ["a live stream", "live", () => withVideo(playlist("v", ""))],
  ["a playlist of nothing", "no_segments", () => withVideo("#EXTM3U\n#EXT-X-ENDLIST")],
  ["a segment that isn't there", "missing", () => withPage("/v7.ts", answer(404))],
  ["an excuse in place of a segment", "not_media", () => withPage("/v7.ts", answer(200, '{"error":"expired"}'))],
  ["a server that refuses", "refused", () => withPage("/v7.ts", answer(403))],
  [
    "ranges beyond the end of the file",
    "missing",
    () => withVideo("#EXTM3U\n#EXT-X-BYTERANGE:999999999@0\nv0.ts\n#EXTINF:1,\nv1.ts\n#EXT-X-ENDLIST"),
  ],
  [
    "a web page in place of a film",
    "not_media",
    () => {
      pages.set("/film.mp4", (_, response) => response.end(`<p>${html}`));
      return plan([file("Film.mp4", "/film.mp4")], { mux: false });
    },
  ],
  ["an MP4 film that ends too soon", "missing", () => withPart("film.mp4")],
  ["a Matroska film that ends too soon", "missing", () => withPart("film.mkv")],
  ["a track that is said to be there", "bad_plan", () => plan([{ ...hls("video.ts", "all", "v"), hlsManifest: "" }])],
  ["a plan that leads elsewhere", "bad_plan", () => plan([hls("../two/video.ts", "all", "v")])],
  [
    "a plan with another output",
    "bad_plan",
    () => ({ ...withVideo(playlist("v")), outputPath: join(folder, "film.mp4") }),
  ],
  ["a plan with another id", "bad_plan", () => ({ ...withVideo(playlist("v")), taskId: ".." })],
  ["a plan that is none", "bad_plan", () => ["?"]],
])("%s fails as %s", async (_, code, task) => expectFailure(code, await task()));
async function expectFailure(code: keyof typeof downloadFaults, task: object): Promise<void> {
  const end = await run(task);
  expect([end.status, end.note, end.message]).toEqual(["failed", code, downloadFaults[code][0]]);
  const left = await readdir(workRoot, { recursive: true });
  expect(left.filter((name) => /film\.mp4$/i.test(name))).toEqual([]);
  expect(await readFile(join(folder, "film.mp4"))).toEqual(plain.subarray(0, plain.length - 20 * 1024 * 1024));
}
const withVideo = (manifest: string) => plan([hls("video.ts", "all", "v", manifest)]);
/** The server itself has no more of it. */
async function withPart(name: string): Promise<object> {
  const path = join(await mkdtemp(join(folder, "part-")), name);
  const whole = await readFile(await makeTestMedia({ path, seconds: 2, video: { codec: "libx264" }, audio: [] }));
  pages.set(`/${name}`, send(whole.subarray(0, whole.length * 0.6)));
  return plan([file(`Part of ${name}`, `/${name}`)], { mux: false, outputPath: at(`Part of ${name}`) });
}
const withPage = (path: string, page: (request: IncomingMessage, response: ServerResponse) => void) => {
  pages.set(path, page);
  return withVideo(playlist("v"));
};

/** Where every write finds the disk full. */
const fullDisk = "/dev/full";

test.skipIf(!existsSync(fullDisk))("a full disk fails as such", async () => {
  const held = pages.get("/v3.ts")!;
  const task = withPage("/v3.ts", () => {});
  const other = jobClient(downloads.handlers);
  const first = run(task, other);
  await until(() => expect(service.asked).toContain("/v3.ts"));
  other.leave();
  await first;
  await symlink(fullDisk, at("video.ts.3.part.tmp"));
  await expectFailure("disk_full", withPage("/v3.ts", held));
});

test.skipIf(!existsSync(fullDisk))("what filled the disk and can't be continued makes room again", async () => {
  pages.set("/endless", (_, response) => void response.write(plain));
  const task = plan([file("Film.mp4", "/endless")], { mux: false });
  const first = run(task);
  const part = at("Film.mp4.0.part.tmp");
  await until(async () => expect((await readFile(part)).length).toBeGreaterThan(0));
  await cancel();
  await first;
  await rm(part);
  await symlink(fullDisk, part);
  expect((await run(task, jobClient(downloads.handlers))).note).toBe("disk_full");
  expect(await readdir(at(""))).not.toContain("Film.mp4.0.part.tmp");
});

test("a download ends with its page, and the next page is the only one that writes", async () => {
  const held = pages.get("/v9.ts")!;
  pages.set("/v9.ts", () => {});
  const task = plan([hls("video.ts", "all", "v")]);
  const command = { taskId: 1n, command: "start", payload: JSON.stringify(task) };
  const lost = downloads.handlers.MediaDownloadCommand(command, page.connection);
  await until(() => expect(service.asked).toContain("/v9.ts"));
  const rival = jobClient(downloads.handlers);
  expect(await run(task, rival)).toMatchObject({ status: "failed", note: "running" });
  pages.set("/v9.ts", held);
  page.leave();
  expect((await run(task, jobClient(downloads.handlers))).status).toBe("completed");
  await lost;
});
