import { readFile } from "node:fs/promises";
import { AV_CODEC_ID_MOV_TEXT, AVMEDIA_TYPE_SUBTITLE } from "node-av/constants";
import { FormatContext, Packet } from "node-av/lib";

/** A text track of this kind, such as "wvtt", with a sample for each second. Written to `path` on the way. */
export async function textInMp4(path: string, kind: string, samples: readonly Buffer[]): Promise<Buffer> {
  const output = new FormatContext();
  output.allocOutputContext2(null, "mp4", path);
  const stream = output.newStream();
  stream.codecpar.codecType = AVMEDIA_TYPE_SUBTITLE;
  stream.codecpar.codecId = AV_CODEC_ID_MOV_TEXT;
  await output.openOutput();
  await output.writeHeader(null);
  const second = BigInt(stream.timeBase.den);
  for (const [place, data] of samples.entries()) {
    const packet = new Packet();
    packet.alloc();
    packet.data = data;
    packet.pts = packet.dts = BigInt(place) * second;
    packet.duration = second;
    await output.interleavedWriteFrame(packet);
    packet.free();
  }
  await output.writeTrailer();
  await output.closeOutput();
  output.freeContext();
  // The writer knows only one kind of text
  return Buffer.from((await readFile(path, "latin1")).replaceAll("tx3g", kind), "latin1");
}

export function box(type: string, ...content: Buffer[]): Buffer {
  const head = Buffer.alloc(8);
  head.writeUInt32BE(8 + Buffer.concat(content).length);
  head.write(type, 4);
  return Buffer.concat([head, ...content]);
}
