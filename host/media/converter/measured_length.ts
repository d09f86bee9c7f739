import { AVSEEK_FLAG_BYTE } from "node-av/constants";
import { byteReaderFor, fileLength } from "../byte_reader.ts";
import { lastTimeIn } from "../matroska/last_time.ts";
import { MediaInput } from "./media_input.ts";
import type { MediaAddress } from "./messages.ts";

/** Some packets of every track lie in so much of a film. */
const lastBytes = 4 * 1024 * 1024;

/** In milliseconds, by the last part of a medium that doesn't tell its length; 0 when it has no end. */
export async function measureLength(address: MediaAddress, format: string): Promise<number> {
  // Its reader finds the end itself, and many a server ends a broadcast when somebody asks for it once more
  if (address.through !== null || format === "mpegts") return 0;
  const bytes = await fileLength(address.url);
  if (bytes === null) return 0;
  const start = Math.max(0, bytes - lastBytes);
  if (format.startsWith("matroska")) return lastTimeIn(await byteReaderFor(address.url)(start, lastBytes));
  const input = await MediaInput.open(address);
  try {
    await input.context.seekFrame(-1, BigInt(start), AVSEEK_FLAG_BYTE);
    let lastMs = 0;
    for (let packet = await input.read(); packet !== null; packet = await input.read()) {
      lastMs = Math.max(lastMs, input.timeOf(packet.pts, input.streams[packet.streamIndex]!) ?? 0);
    }
    return Math.round(lastMs);
  } finally {
    await input.close();
  }
}
