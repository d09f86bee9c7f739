/*
 * Makes an opened decoder from a stream's own parameters, for tracks that are encoded anew; the
 * caller owns the context and has to free it.
 */
import { Codec, CodecContext, FFmpegError, type Stream } from "node-av/lib";
import { MediaFault } from "../../media_fault.ts";

export async function openDecoder(stream: Stream): Promise<CodecContext> {
  const codec = Codec.findDecoder(stream.codecpar.codecId);
  if (codec === null) throw new MediaFault("unsupported", "no decoder");
  const decoder = new CodecContext();
  decoder.allocContext3(codec);
  FFmpegError.throwIfError(decoder.parametersToContext(stream.codecpar), "decoder parameters");
  decoder.pktTimebase = stream.timeBase;
  // Zero leaves the number of threads to FFmpeg.
  decoder.threadCount = 0;
  const result = await decoder.open2(codec, null);
  if (result < 0) {
    decoder.freeContext();
    throw new MediaFault("unsupported", FFmpegError.strerror(result));
  }
  return decoder;
}
