import type { Socket } from "node:net";

/**
 * Sends what is written in one go together. The library writes every request by itself, and asks for thousands of
 * blocks each second.
 */
export function joinWrites(socket: Socket): void {
  socket.setNoDelay(true);
  const write = socket.write;
  let isCorked = false;
  socket.write = function joined(this: Socket, ...args: unknown[]) {
    if (!isCorked) {
      isCorked = true;
      socket.cork();
      setImmediate(() => {
        isCorked = false;
        socket.uncork();
      });
    }
    return Reflect.apply(write, this, args) as boolean;
  } as Socket["write"];
}
