import type { EventEmitter } from "node:events";
import type { LineWatch } from "../../../../src/shared/line_watch.ts";
import type { LibraryTorrent, Wire } from "./library.ts";

const askEveryMs = 20_000;
/** Trackers shut out who asks for longer. */
const longestMs = 10 * 60_000;

type Searched = EventEmitter & Pick<LibraryTorrent, "destroyed" | "done" | "wires" | "private" | "discovery">;

/**
 * Looks for new peers when a torrent has lost its last one. The library gives peers up after a few tries, and asks for
 * others only every quarter of an hour or so.
 */
export function searchWhenAlone(torrent: Searched, line: LineWatch): void {
  let isSearching = false;
  const isAlone = () => !torrent.destroyed && !torrent.done && torrent.wires.every(({ type }) => type === "webSeed");
  /** `forLongerThanOutage`: also when the line is there. */
  const search = async (forLongerThanOutage: boolean) => {
    if (isSearching || !isAlone()) return;
    isSearching = true;
    let until = forLongerThanOutage ? performance.now() + longestMs : 0;
    do {
      if (await line.isGone()) {
        await line.back();
        until = performance.now() + longestMs;
      }
      if (performance.now() >= until || !isAlone()) break;
      askForPeers(torrent);
      await new Promise((resolve) => setTimeout(resolve, askEveryMs).unref());
    } while (isAlone());
    isSearching = false;
  };
  torrent.on("wire", (wire: Wire) => wire.once("close", () => setImmediate(search, true)));
  // Such as that a tracker can't be reached
  torrent.on("warning", () => void search(false));
}

function askForPeers({ discovery, private: isPrivate }: Searched): void {
  discovery?.tracker?.update();
  // A private torrent has no such network
  if (!isPrivate && discovery?.dht) discovery._dhtAnnounce();
}
