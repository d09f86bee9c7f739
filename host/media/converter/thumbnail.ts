/*
 * Turns one packet of a film's first video stream into a scaled JPEG. The input is narrowed to
 * that stream and sought before the single read, so that the packet is the wanted picture's. The
 * decoded frame goes through the filter to encodeJpeg, which takes over the scaled frame and frees
 * it. No video stream, or no picture from the decoder or the filter, ends in a MediaFault.
 */
import { FilterAPI } from "node-av/api";
import { AV_PIX_FMT_YUVJ420P } from "node-av/constants";
import { Codec, CodecContext, Dictionary, FFmpegError, Frame, Packet, Rational } from "node-av/lib";
import { MediaFault } from "../media_fault.ts";
import { streamsOf } from "./describe_tracks.ts";
import type { MediaInput } from "./media_input.ts";
import { openDecoder } from "./outputs/coding.ts";

/** A small JPEG of the key frame before a position. */
export async function makeThumbnail(input: MediaInput, positionMs: number, width: number): Promise<Uint8Array> {
  const stream = streamsOf(input).video[0];
  if (stream === undefined) throw new MediaFault("unsupported", "no pictures");
  input.keepOnly([stream]);
  await input.seek(stream, positionMs);
  using decoder = await openDecoder(stream);
  // The height of -2 keeps the shape and comes out even: 1920x1080 at a width of 480 becomes
  // 480x270.
  using filter = FilterAPI.create(`scale=${width}:-2:flags=bilinear,format=yuvj420p`);
  using frame = new Frame();
  frame.alloc();
  await decoder.sendPacket(await input.read());
  // Null says that no packet follows; without it a decoder may hold its picture back.
  await decoder.sendPacket(null);
  if ((await decoder.receiveFrame(frame)) >= 0) {
    frame.timeBase = new Rational(1, 1000);
    await filter.process(frame);
    const scaled = await filter.receive();
    if (scaled instanceof Frame) return encodeJpeg(scaled);
  }
  throw new MediaFault("damaged", "no picture");
}

async function encodeJpeg(picture: Frame): Promise<Uint8Array> {
  using source = picture;
  using encoder = new CodecContext();
  const codec = Codec.findEncoderByName("mjpeg" as never);
  encoder.allocContext3(codec);
  encoder.width = source.width;
  encoder.height = source.height;
  encoder.pixelFormat = AV_PIX_FMT_YUVJ420P;
  encoder.timeBase = new Rational(1, 1000);
  FFmpegError.throwIfError(await encoder.open2(codec, Dictionary.fromObject({ qmin: 5, qmax: 5 })), "jpeg encoder");
  FFmpegError.throwIfError(await encoder.sendFrame(source), "jpeg encoder");
  await encoder.sendFrame(null);
  using packet = new Packet();
  packet.alloc();
  FFmpegError.throwIfError(await encoder.receivePacket(packet), "jpeg encoder");
  return Buffer.from(packet.data!);
}
