/*
 * Sends discovery datagrams from the machine's IPv4 addresses and hands each usable location in an
 * answer to the callback, together with its sender. Starting registers the listener, opens one
 * socket per address and puts the sends on timers. The map of open sockets ties the steps
 * together: answers are taken only for sockets in it, and stopping empties it before the sockets
 * close. One description can be reported several times, since answers aren't compared with each
 * other.
 */
import { channelNames, platform } from "../../platform/index.ts";
import { webAddress } from "../../shared/web_address.ts";
import { logDlna } from "./dlna_log.ts";

const searchTargets = [
  "urn:schemas-upnp-org:device:MediaRenderer:1",
  "urn:schemas-upnp-org:device:MediaRenderer:2",
  "upnp:rootdevice",
  "ssdp:all",
];
/**
 * UDP may lose a datagram, so a second round gives each target another chance.
 */
const sendsPerTarget = 2;
const betweenTargetsMs = 120;
const betweenSendsMs = 700;

export interface Sender {
  readonly address: string;
  /** It is this machine itself. */
  readonly isHere: boolean;
}

type OnDescription = (location: URL, sender: Sender) => void;

/** Asks all devices in the network where their descriptions are. */
export class SsdpSearch {
  readonly #onDescription: OnDescription;
  readonly #sockets = new Map<number, string>();
  #own: readonly string[] = [];
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();
  #stopListening: (() => void) | null = null;

  constructor(onDescription: OnDescription) {
    this.#onDescription = onDescription;
  }

  /** Fails when no address of this machine can be used. */
  async start(): Promise<void> {
    const { invoke } = platform().channel(channelNames.discoverySockets);
    this.#own = [...new Set(await invoke("localAddresses"))];
    // Without a known address the wildcard address is bound, which leaves the choice of interface
    // to the system.
    const addresses = this.#own.length > 0 ? this.#own : ["0.0.0.0"];
    logDlna(`SSDP IPv4 bindings: ${addresses.join(", ")}.`);
    this.#listen();
    for (const address of addresses) {
      try {
        const socket = await invoke("open", { address });
        this.#sockets.set(socket, address);
        this.#scheduleSends(socket);
      } catch (error) {
        // One address that can't be bound doesn't end the search; start fails only when no socket
        // at all was opened.
        logDlna(`Could not open SSDP socket on ${address}.`, error);
      }
    }
    if (this.#sockets.size === 0) throw new Error("Could not bind an SSDP socket to a local IPv4 interface.");
    logDlna(`SSDP search sent through ${this.#sockets.size} interface(s).`);
  }

  /** Answers how many sockets were open. */
  async stop(): Promise<number> {
    this.#stopListening?.();
    for (const timer of this.#timers) clearTimeout(timer);
    // The ids are copied before the map is cleared, or there would be nothing left to close.
    // Clearing before closing also silences answers and failed sends that come in meanwhile.
    const sockets = [...this.#sockets.keys()];
    this.#sockets.clear();
    const { invoke } = platform().channel(channelNames.discoverySockets);
    await Promise.all(sockets.map((socket) => invoke("close", { socket })));
    return sockets.length;
  }

  #listen(): void {
    this.#stopListening = platform()
      .events(channelNames.discoveryAnswers)
      .listen({
        data: (event) => {
          const address = this.#sockets.get(event.socket);
          if (address === undefined) return;
          if ("failure" in event) logDlna(`SSDP socket failed on ${address}.`, event.failure);
          else this.#readAnswer(event.text, event.sender);
        },
      });
  }

  #readAnswer(text: string, sender: string): void {
    const location = webAddress(readHeaders(text).get("location") ?? "");
    if (!location) return;
    logDlna(`SSDP response from ${sender}: ${location}`);
    const isHere = this.#own.includes(sender) || sender.startsWith("127.");
    this.#onDescription(location, { address: sender, isHere });
  }

  #scheduleSends(socket: number): void {
    searchTargets.forEach((target, index) => {
      for (let send = 0; send < sendsPerTarget; send++) {
        // With four targets and two rounds, a socket sends at 0, 120, 240 and 360 ms, then at 700,
        // 820, 940 and 1060 ms.
        const timer = setTimeout(
          () => void this.#send(socket, target),
          betweenTargetsMs * index + betweenSendsMs * send,
        );
        this.#timers.add(timer);
      }
    });
  }

  async #send(socket: number, target: string): Promise<void> {
    const { invoke } = platform().channel(channelNames.discoverySockets);
    const isSent = await invoke("send", { socket, text: searchRequest(target) }).catch(() => false);
    // After stop the socket is gone from the map, and a failed send is then expected and not
    // logged.
    if (!isSent && this.#sockets.has(socket)) logDlna(`The SSDP datagram for ${target} could not be sent.`);
  }
}

function searchRequest(target: string): string {
  // The two empty strings at the end produce the blank line that closes the header block.
  return [
    "M-SEARCH * HTTP/1.1",
    "HOST: 239.255.255.250:1900",
    'MAN: "ssdp:discover"',
    "MX: 3",
    "USER-AGENT: Lumora/1.0 UPnP/1.1",
    `ST: ${target}`,
    "",
    "",
  ].join("\r\n");
}

/** By their names in lower case; the first line is none. */
function readHeaders(text: string): Map<string, string> {
  const lines = text.split(/\r\n|\r|\n/).slice(1);
  // A line without a colon, or with nothing before it, is no header.
  const headers = lines
    .filter((line) => line.indexOf(":") > 0)
    .map((line) => {
      // Only the first colon divides, so those within a URL stay in the value.
      const end = line.indexOf(":");
      return [line.slice(0, end).trim().toLowerCase(), line.slice(end + 1).trim()] as const;
    });
  // When a name occurs twice, the later value wins.
  return new Map(headers);
}
