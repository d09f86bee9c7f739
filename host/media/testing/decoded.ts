import { Decoder, Demuxer } from "node-av/api";

/** Decodes a whole track and tells when each of its frames begins, in milliseconds and in order. */
export async function frameTimes(file: Buffer, track: "video" | "audio" = "video"): Promise<number[]> {
  await using input = await Demuxer.open(file);
  const stream = track === "audio" ? input.audio()! : input.streams[0]!;
  using decoder = await Decoder.create(stream);
  const { num, den } = stream.timeBase;
  const times: number[] = [];
  for await (using frame of decoder.frames(input.packets(stream.index))) {
    if (frame) times.push((Number(frame.pts) * num * 1000) / den);
  }
  return times.sort((a, b) => a - b);
}

export async function pictureSize(file: Buffer): Promise<string> {
  await using input = await Demuxer.open(file);
  const { width, height } = input.streams[0]!.codecpar;
  return `${width}x${height}`;
}
