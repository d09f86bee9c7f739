import { Demuxer } from "node-av";
import type { Pictures } from "./film.ts";

/** The pictures of a film that is already there, as they are. */
export async function* storedPictures(path: string): Pictures {
  const demuxer = await Demuxer.open(path);
  const stream = demuxer.video();
  if (!stream) throw new Error(`${path} has no pictures`);
  try {
    for await (const packet of demuxer.packets(stream.index)) {
      if (!packet) break;
      yield { packet, parameters: stream.codecpar };
      packet.free();
    }
  } finally {
    await demuxer.close();
  }
}
