import type { Stream } from "node-av/lib";
import type { ByteReader } from "../../byte_reader.ts";
import type { MediaInput } from "../media_input.ts";
import { readMatroskaKeyFrames } from "./matroska_cues.ts";
import { readMp4KeyFrames } from "./mp4_sync_samples.ts";

/** Key frames of the first picture stream in milliseconds from the start of the medium; null when only reading it all would tell. */
export async function readKeyFrames(input: MediaInput, stream: Stream, read: ByteReader): Promise<number[] | null> {
  const container = input.context.iformat?.name ?? "";
  const reading = container.startsWith("matroska")
    ? readMatroskaKeyFrames(read)
    : container.startsWith("mov")
      ? readMp4KeyFrames(read, stream.id)
      : null;
  // A broken index is as good as none
  const times = (await reading?.catch(() => null)) ?? null;
  return times === null || times.length === 0 ? null : times.map((time) => time - input.startMs).sort((a, b) => a - b);
}
