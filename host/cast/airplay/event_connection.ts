import { openSocket } from "./open_socket.ts";
import { RtspMessageReader, writeRtspMessage } from "./rtsp_messages.ts";
import { channelKeys, SealedChannel } from "./sealed_channel.ts";

const connectWithinMs = 5000;

/** Receivers tell the sender things over a connection of its own, and give up when nobody takes them. Answers its end. */
export async function openEventConnection(address: string, port: number, sessionKey: Buffer): Promise<() => void> {
  // Here the receiver asks: what it writes is what the sender reads.
  const { read, write } = channelKeys(sessionKey, "Events");
  const sealed = new SealedChannel(read, write);
  const reader = new RtspMessageReader();
  const socket = await openSocket(address, port, connectWithinMs, "The receiver takes no event connection.");
  socket.on("data", (bytes) => {
    try {
      for (const { headers } of reader.read(sealed.open(bytes))) {
        socket.write(sealed.seal(writeRtspMessage("RTSP/1.0 200 OK", { CSeq: headers.cseq ?? "0" })));
      }
    } catch {
      socket.destroy();
    }
  });
  return () => void socket.destroy();
}
