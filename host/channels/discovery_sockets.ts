/*
 * Lets a page exchange UDP text on the local network through sockets that the host opens for it.
 * Each socket gets a number, by which the page sends and closes, and what arrives or fails is
 * emitted with that number. The function that attaching returns removes the handlers and closes
 * the sockets that are still open.
 */
import { createSocket, type Socket } from "node:dgram";
import { once } from "node:events";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { HostPeer } from "../../src/shared/channels/index.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { networkAddresses } from "../web/own_addresses.ts";

const group = { address: "239.255.255.250", port: 1900 };

/** Serves a page until the answered function is called, which closes the page's sockets. */
export function attachDiscoverySockets(peer: HostPeer): () => void {
  const sockets = new Map<number, Socket>();
  let lastNumber = 0;
  let attached = true;
  const tell = (event: Parameters<typeof peer.emit<typeof channelNames.discoveryAnswers>>[1]) => {
    if (!peer.closed) peer.emit(channelNames.discoveryAnswers, event);
  };

  const remove = peer.handle(channelNames.discoverySockets, {
    localAddresses: networkAddresses,
    async open({ address }) {
      const socket = await openSocket(address);
      // The page may have gone while the socket was being bound. The closing function couldn't
      // find this socket in the map, so it has to be closed here.
      if (!attached) {
        socket.close();
        throw new PlatformError("cancelled");
      }
      const number = ++lastNumber;
      sockets.set(number, socket);
      socket.on("message", (bytes, { address: sender }) => tell({ socket: number, sender, text: bytes.toString() }));
      socket.on("error", (error) => tell({ socket: number, failure: error.message }));
      return number;
    },
    send({ socket, text }) {
      return new Promise((resolve) => {
        const sender = sockets.get(socket);
        // A failed send that the callback reports answers false, just like a number that isn't
        // open.
        if (sender) sender.send(text, group.port, group.address, (error) => resolve(!error));
        else resolve(false);
      });
    },
    close({ socket }) {
      sockets.get(socket)?.close();
      sockets.delete(socket);
    },
  });
  return () => {
    attached = false;
    remove();
    for (const socket of sockets.values()) socket.close();
    sockets.clear();
  };
}

async function openSocket(address: string): Promise<Socket> {
  const socket = createSocket({ type: "udp4", reuseAddr: true });
  try {
    socket.bind({ address, port: 0 });
    await once(socket, "listening");
    socket.setBroadcast(true);
    // One hop, so that multicast messages stay in the local network.
    socket.setMulticastTTL(1);
    if (address !== "0.0.0.0") socket.setMulticastInterface(address);
    return socket;
  } catch (error) {
    socket.close();
    throw new PlatformError("unavailable", (error as Error).message);
  }
}
