import { connect, type Socket } from "node:net";

export const noAnswer = "The receiver does not answer.";

/** Fails when the receiver doesn't take the connection in time. Later errors only close it. */
export function openSocket(address: string, port: number, withinMs: number, silence = noAnswer): Promise<Socket> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host: address, port });
    const limit = setTimeout(() => socket.destroy(new Error(silence)), withinMs);
    socket.once("close", () => clearTimeout(limit));
    socket.on("error", reject);
    socket.once("connect", () => {
      clearTimeout(limit);
      resolve(socket);
    });
  });
}
