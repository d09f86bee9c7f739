import { createSocket } from "node:dgram";
import { allOwnAddresses } from "../../../host/web/own_addresses.ts";
import { isOwnAddress } from "../own_machine.ts";

const group = { address: "239.255.255.250", port: 1900 };

interface Searched {
  readonly uniqueName: string;
  /** All kinds that a search may ask for. */
  readonly kinds: readonly string[];
  /** Where the description lies for those who ask from an address. */
  describedAt(address: string): string;
}

/** Answers searches from this machine until the answered function is called. */
export function answerSearches({ uniqueName, kinds, describedAt }: Searched): () => void {
  const socket = createSocket({ type: "udp4", reuseAddr: true });
  socket.on("error", (error) => console.error(`No searches are answered: ${error.message}`));
  socket.on("message", (message, { address, port }) => {
    const text = String(message);
    const wanted = /^ST:\s*(\S+)/im.exec(text)?.[1];
    if (!text.startsWith("M-SEARCH") || !wanted || !isOwnAddress(address)) return;
    for (const kind of [...kinds, "upnp:rootdevice", uniqueName]) {
      if (wanted !== "ssdp:all" && wanted !== kind) continue;
      const answer = [
        "HTTP/1.1 200 OK",
        "CACHE-CONTROL: max-age=1800",
        "EXT:",
        `LOCATION: ${describedAt(address)}`,
        "SERVER: Node/24 UPnP/1.0 Sample/1.0",
        `ST: ${kind}`,
        `USN: ${kind === uniqueName ? uniqueName : `${uniqueName}::${kind}`}`,
        "\r\n",
      ].join("\r\n");
      socket.send(answer, port, address);
    }
  });
  socket.bind(group.port, () => {
    for (const address of allOwnAddresses()) {
      try {
        socket.addMembership(group.address, address);
      } catch {
        // Not every network has multicast.
      }
    }
  });
  return () => socket.close();
}
