/*
 * Measures the two halves of a media download, fetching and merging, each against a plain way of
 * doing the same work on the same machine. `run` makes one film for both. `measureFetching` serves
 * it from memory as an HLS playlist and compares the download with one request after the other.
 * `measureMerging` compares the checked merge into an MP4 with `copyAlone`, a bare copy of the
 * packets.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { FFmpegError, FormatContext, Packet } from "node-av/lib";
import { createDownloads } from "../host/core/downloads/index.ts";
import { checkMedia, mergeResources } from "../host/core/downloads/merge.ts";
import { jobClient } from "../host/core/testing/job_client.ts";
import { webService } from "../host/core/testing/web_service.ts";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import type { MediaDownloadResource } from "../src/shared/downloads/download_task.ts";
import type { FromCore } from "../src/shared/messages/index.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes } from "./median.ts";

const pieces = 500;
const delayMs = 30;

async function measureFetching(folder: string, film: Buffer): Promise<Measurement> {
  // Pieces end at the borders of MPEG-TS packets, which have 188 bytes. A film of 50,000 packets
  // gives 100 to a piece, thus 18,800 bytes; with 50,001 it is 101, and the last pieces come out
  // empty because `subarray` stops at the end.
  const size = Math.ceil(film.length / 188 / pieces) * 188;
  const service = await webService(({ pathname }, response) => {
    // "/12.ts" becomes 12.
    const piece = Number(pathname.slice(1, -3));
    // The delay outweighs the transfer: 500 requests in a row take at least 500 × 30 ms = 15 s, so
    // the ratio shows how well the download overlaps its requests.
    setTimeout(() => response.end(film.subarray(piece * size, (piece + 1) * size)), delayMs);
  });
  const names = Array.from({ length: pieces }, (_, piece) => `${piece}.ts`);
  const downloads = createDownloads({ workRoot: folder });
  try {
    const began = performance.now();
    // Reads each body to its end before the next request, so nothing overlaps here.
    for (const name of names) await (await fetch(`${service.url}/${name}`)).arrayBuffer();
    const oneByOne = performance.now() - began;

    const path = join(folder, "film", "video.ts");
    const video = {
      path,
      role: "video",
      selector: "all",
      hlsPlaylistUrl: `${service.url}/film.m3u8`,
      hlsManifest: `#EXTM3U\n#EXTINF:1,\n${names.join("\n#EXTINF:1,\n")}\n#EXT-X-ENDLIST`,
    };
    const payload = JSON.stringify({ taskId: "film", outputPath: path, artifacts: [video] });
    const page = jobClient(downloads.handlers);
    const started = performance.now();
    await downloads.handlers.MediaDownloadCommand({ taskId: 1n, command: "start", payload }, page.connection);
    const together = performance.now() - started;
    // The last answer tells how the download ended. Without the check, one that failed early would
    // count as a fast one.
    const { status, message } = page.answers.at(-1)!.message as FromCore["MediaDownloadEvent"];
    if (status !== "completed") throw new Error(message);
    return {
      name: "download in 500 pieces, against one request after the other",
      ratio: together / oneByOne,
      limit: 1 / 4,
      detail: `${together.toFixed(0)} ms against ${oneByOne.toFixed(0)} ms`,
    };
  } finally {
    await downloads.close();
    await service.close();
  }
}

/** What the converter needs when nobody looks at what it reads. */
async function copyAlone(path: string, outputPath: string): Promise<void> {
  // FFmpeg reports failures as negative numbers; this turns them into exceptions.
  const check = (result: number) => FFmpegError.throwIfError(result, outputPath);
  const [input, output, packet] = [new FormatContext(), new FormatContext(), new Packet()];
  input.allocContext();
  check(await input.openInput(path, null, null));
  check(await input.findStreamInfo(null));
  check(output.allocOutputContext2(null, "mp4", outputPath));
  for (const { codecpar, timeBase } of input.streams) {
    const stream = output.newStream();
    check(codecpar.copy(stream.codecpar));
    // The tag belongs to the container that was read and may not be valid in an MP4. With 0 the
    // muxer chooses its own.
    stream.codecpar.codecTag = 0;
    stream.timeBase = timeBase;
  }
  check(await output.openOutput());
  check(await output.writeHeader(null));
  // Read after the header is written, because the muxer may replace the time base that was asked
  // for.
  const [from, to] = [input.streams, output.streams].map((streams) => streams.map(({ timeBase }) => timeBase));
  packet.alloc();
  while (input.readFrameSync(packet) >= 0) {
    // The same moment has another number in the other time base: 90,000 ticks of 1/90,000 s become
    // 16,000 ticks of 1/16,000 s.
    packet.rescaleTs(from![packet.streamIndex]!, to![packet.streamIndex]!);
    check(output.interleavedWriteFrameSync(packet));
  }
  check(await output.writeTrailer());
  await output.closeOutput();
  output.freeContext();
  packet.free();
  await input.closeInput();
}

async function measureMerging(folder: string, path: string): Promise<Measurement> {
  const film = { path, role: "video", selector: "all" } as MediaDownloadResource;
  const [merging, copying] = await compareTimes(
    9,
    async () => {
      await checkMedia(film);
      await mergeResources([film], join(folder, "merged.mp4"), () => {});
    },
    () => copyAlone(path, join(folder, "copied.mp4")),
  );
  return {
    name: "merging of a download, against the converter alone",
    ratio: merging / copying,
    limit: 1.2,
    detail: `${merging.toFixed(0)} ms against ${copying.toFixed(0)} ms`,
  };
}

export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  try {
    const audio = [{ codec: "aac", language: "spa" }] as const;
    const video = { codec: "libx264" } as const;
    const path = await makeTestMedia({
      seconds: 500,
      size: "640x360",
      audio: [...audio],
      video,
      path: join(folder, "film.ts"),
    });
    // The elements are awaited in turn, so the fetching is over before the merging is timed.
    return [await measureFetching(folder, await readFile(path)), await measureMerging(folder, path)];
  } finally {
    await rm(folder, { recursive: true });
  }
}
