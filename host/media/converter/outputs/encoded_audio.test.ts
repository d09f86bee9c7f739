/*
 * Feeds a stereo track at the start of a film and then a six-channel one ten minutes later through
 * a single audio output. The gap has to be filled with silence frame by frame, without memory
 * growing by what ten minutes of sound would take.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTestMedia } from "../../testing/test_media.ts";
import { streamsOf } from "../describe_tracks.ts";
import { MediaInput } from "../media_input.ts";
import { EncodedAudio, encodedSampleRate } from "./encoded_audio.ts";

test("sound that goes on with six channels takes no memory for the time before", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const path = join(folder, "film.mkv");
  const sound = { codec: "ac3", language: "spa" } as const;
  const seconds = 2;
  const audio = [sound, { ...sound, hasSixChannels: true }];
  await makeTestMedia({ path, seconds, video: { codec: "libx264" }, audio });
  const input = await MediaInput.openFile(path);
  const [stereo, surround] = streamsOf(input).audio;
  const times: number[] = [];
  const output = await EncodedAudio.create(stereo!, {
    clock: input.clockOf(stereo!),
    fromMs: 0,
    timescale: encodedSampleRate,
    emit: ({ time }) => times.push(time),
  });
  const laterMs = 600_000;
  const kilobytes = process.resourceUsage().maxRSS;
  for (const [stream, startMs] of [[stereo!, 0] as const, [surround!, laterMs] as const]) {
    output.passed(startMs);
    input.keepOnly([stream]);
    await input.seek(stream, 0);
    for (let packet = await input.read(); packet !== null; packet = await input.read()) {
      // Milliseconds are added straight to the pts, which relies on Matroska's usual time base of
      // 1/1000.
      packet.pts += BigInt(startMs);
      output.push(packet);
    }
  }
  output.finish();
  expect(process.resourceUsage().maxRSS - kilobytes).toBeLessThan(500_000);
  // No gap and no overlap, also where the kind of sound changes: 0, 1024, 2048 and so on.
  expect(times).toEqual(times.map((_, index) => index * 1024));
  // About 602 seconds, give or take half a second.
  expect(times.at(-1)! / encodedSampleRate).toBeCloseTo(laterMs / 1000 + seconds, 0);
  output.close();
  await input.close();
  await rm(folder, { recursive: true });
});
