/*
 * Puts a real WebSocket on the loopback address between a core and a page, so that what is
 * measured includes the transport. Frames pass through a `ChannelPeer` at either end, and the
 * promise resolves once the page's socket is open.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { WebSocket, WebSocketServer } from "ws";
import type { NativeCore } from "../host/core/core.ts";
import { ChannelPeer, type CoreFrame } from "../src/shared/host_protocol/index.ts";

/** A page's end of a real socket to the core. A frame with the name "Echo" comes straight back. */
export async function connectToCore(core: NativeCore, onCore: (frame: CoreFrame) => void) {
  const sockets = new WebSocketServer({ port: 0, host: "127.0.0.1", perMessageDeflate: false });
  await once(sockets, "listening");
  sockets.on("connection", (socket) => {
    // `host` is assigned two lines below, so the core must not send a frame while `connect` still
    // runs.
    const link = core.connect((frame) => host.sendCore(frame));
    const answer = (frame: CoreFrame) => (frame.name === "Echo" ? host.sendCore(frame) : link.receive(frame));
    const host = new ChannelPeer(socket, { onCore: answer, onFault: console.error });
    socket.on("message", (data) => host.receive(data as Buffer));
  });
  const socket = new WebSocket(`ws://127.0.0.1:${(sockets.address() as AddressInfo).port}`);
  await once(socket, "open");
  const page = new ChannelPeer(socket, { onCore, onFault: console.error });
  socket.on("message", (data) => page.receive(data as Buffer));
  return {
    page,
    close() {
      // Ends the connection without a closing handshake; closing the server alone would leave it
      // open.
      socket.terminate();
      sockets.close();
    },
  };
}
