import { CodecParameters, Demuxer, FFmpegError } from "node-av";
import type { Pictures } from "./film.ts";

/** The pictures of a film that is already there, as they are. */
export async function* storedPictures(path: string): Pictures {
  const demuxer = await Demuxer.open(path);
  const stream = demuxer.video();
  if (!stream) throw new Error(`${path} has no pictures`);
  const parameters = new CodecParameters();
  parameters.alloc();
  // The stream's own end with it.
  FFmpegError.throwIfError(stream.codecpar.copy(parameters), "copy codec parameters");
  try {
    for await (const packet of demuxer.packets(stream.index)) {
      if (!packet) break;
      yield { packet, parameters };
      packet.free();
    }
  } finally {
    await demuxer.close();
  }
}
