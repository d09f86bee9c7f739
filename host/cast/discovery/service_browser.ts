import createMulticastDns, { type MulticastDNS, type ResponsePacket } from "multicast-dns";
import { thisMachine } from "../../web/blocked_addresses.ts";
import { allOwnAddresses } from "../../web/own_addresses.ts";

/** What a device in the network offers, as it says itself. */
export interface FoundService {
  /** The name that no other service of the kind has. */
  readonly instance: string;
  readonly address: string;
  readonly port: number;
  readonly facts: Readonly<Record<string, string>>;
}

interface ServiceBrowserOptions {
  /** Such as "_googlecast._tcp.local". */
  readonly type: string;
  /** Called with all that are there whenever they changed. */
  onChange(services: readonly FoundService[]): void;
  log(line: string): void;
}

type Answer = ResponsePacket["answers"][number];
interface Known {
  instance: string;
  target: string | null;
  port: number;
  facts: Record<string, string> | null;
  /** Without a new answer it is gone then. */
  expiresAt: number;
}

const firstQueriesMs = [0, 300, 1000, 3000];
const nextQueriesMs = 10_000;
/** How long those of an earlier search may take to answer again. */
const confirmWithinMs = 5000;
/** Each device answers within milliseconds; some sleep and miss a few questions. */
const longestLifeMs = 75_000;
/** A network has fewer; a liar could name millions. */
const mostKnown = 200;
const longestText = 1000;
const betweenQuestionsMs = 300;

/** Looks for services by multicast DNS on every network of this machine. What it found stays known when it stops. */
export class ServiceBrowser {
  readonly #options: ServiceBrowserOptions;
  readonly #sockets = new Map<string, MulticastDNS>();
  readonly #known = new Map<string, Known>();
  /** When each address of a host was last told. */
  readonly #addresses = new Map<string, Map<string, number>>();
  #timers: NodeJS.Timeout[] = [];
  #lastQuestionAt = 0;
  #nextQuestion: NodeJS.Timeout | null = null;
  #told = "[]";
  #services: readonly FoundService[] = [];

  constructor(options: ServiceBrowserOptions) {
    this.#options = options;
  }

  get services(): readonly FoundService[] {
    return this.#services;
  }

  start(): void {
    if (this.#timers.length > 0) return;
    const now = Date.now();
    for (const known of this.#known.values()) known.expiresAt = Math.min(known.expiresAt, now + confirmWithinMs);
    this.#timers = [
      ...firstQueriesMs.map((wait) => setTimeout(() => this.#ask(), wait)),
      setInterval(() => this.#ask(), nextQueriesMs),
      setInterval(() => this.#tell(), 1000),
    ];
  }

  stop(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers = [];
    if (this.#nextQuestion) clearTimeout(this.#nextQuestion);
    this.#nextQuestion = null;
    for (const socket of this.#sockets.values()) socket.destroy();
    this.#sockets.clear();
  }

  #ask(): void {
    this.#openSockets();
    this.#query([{ name: this.#options.type, type: "PTR" }]);
  }

  #query(questions: { name: string; type: "PTR" | "SRV" | "TXT" | "A" }[]): void {
    for (const socket of this.#sockets.values()) socket.query(questions);
  }

  /** Networks come and go while somebody looks for a receiver. */
  #openSockets(): void {
    const here = allOwnAddresses();
    for (const [address, socket] of this.#sockets) {
      if (here.includes(address)) continue;
      socket.destroy();
      this.#sockets.delete(address);
    }
    for (const address of here) {
      if (this.#sockets.has(address)) continue;
      // Bound to one address, a socket hears no multicast on some systems.
      const socket = createMulticastDns({ interface: address, bind: "0.0.0.0" });
      const forget = (error: Error) => {
        this.#options.log(`No receivers can be found from ${address}: ${error.message}`);
        socket.destroy();
        this.#sockets.delete(address);
      };
      socket.on("error", forget);
      socket.on("warning", () => {});
      socket.on("response", ({ answers, additionals }, sender) => {
        const isHere = thisMachine.check(sender.address);
        const all = [...answers, ...additionals];
        // Another device has no say in what this machine asks itself
        this.#take(isHere ? all : all.filter((answer) => answer.type !== "A" || !thisMachine.check(answer.data)));
      });
      this.#sockets.set(address, socket);
    }
  }

  #take(answers: readonly Answer[]): void {
    const { type } = this.#options;
    const isOurs = (name: string) => name.length < longestText && name.toLowerCase().endsWith(`.${type}`);
    for (const answer of answers) {
      if (answer.type === "PTR" && answer.name.toLowerCase() === type && isOurs(answer.data)) {
        if (answer.ttl === 0) this.#known.delete(answer.data.toLowerCase());
        else this.#meet(answer.data, answer.ttl ?? 0);
      }
    }
    for (const answer of answers) {
      const known = this.#known.get(answer.name.toLowerCase());
      if (answer.type === "A") this.#meetHost(answer.name, answer.data);
      else if (answer.type === "SRV" && known) {
        known.target = answer.data.target.toLowerCase();
        known.port = answer.data.port;
      } else if (answer.type === "TXT" && known) known.facts = readFacts(answer.data);
    }
    this.#askForRest();
    this.#tell();
  }

  /** Devices may answer with a part of what there is to know. Some answer nothing more, however often they are asked. */
  #askForRest(): void {
    if (this.#nextQuestion !== null || this.#timers.length === 0) return;
    const wait = Math.max(0, this.#lastQuestionAt + betweenQuestionsMs - Date.now());
    this.#nextQuestion = setTimeout(() => {
      this.#nextQuestion = null;
      const missing = [...this.#known.values()].flatMap(({ instance, target, facts }) => [
        ...(target === null ? [{ name: instance, type: "SRV" as const }] : []),
        ...(facts === null ? [{ name: instance, type: "TXT" as const }] : []),
        ...(target !== null && !this.#addressOf(target) ? [{ name: target, type: "A" as const }] : []),
      ]);
      if (missing.length === 0) return;
      this.#lastQuestionAt = Date.now();
      this.#query(missing.slice(0, 20));
    }, wait);
  }

  #meet(instance: string, ttlSeconds: number): void {
    const key = instance.toLowerCase();
    const expiresAt = Date.now() + Math.min(longestLifeMs, ttlSeconds * 1000);
    const known = this.#known.get(key);
    if (known) known.expiresAt = expiresAt;
    else if (this.#known.size < mostKnown) {
      this.#known.set(key, { instance, target: null, port: 0, facts: null, expiresAt });
    }
  }

  #meetHost(name: string, address: string): void {
    if (this.#addresses.size > 5 * mostKnown) this.#addresses.clear();
    const key = name.toLowerCase();
    const addresses = this.#addresses.get(key) ?? new Map<string, number>();
    if (addresses.size < 20) this.#addresses.set(key, addresses.set(address, Date.now()));
  }

  /** The first that still is told: others come second, so that a receiver doesn't move to and fro. */
  #addressOf(target: string): string | undefined {
    const fresh = [...(this.#addresses.get(target) ?? [])].filter(([, at]) => at > Date.now() - longestLifeMs);
    const [first] = fresh.find(([address]) => !address.startsWith("127.")) ?? fresh[0] ?? [];
    return first;
  }

  #tell(): void {
    const now = Date.now();
    for (const [key, { expiresAt }] of this.#known) if (expiresAt <= now) this.#known.delete(key);
    this.#services = [...this.#known.values()].flatMap(({ instance, target, port, facts }) => {
      const address = target === null ? undefined : this.#addressOf(target);
      return address && port > 0 && facts ? [{ instance, address, port, facts }] : [];
    });
    const told = JSON.stringify(this.#services);
    if (told === this.#told) return;
    this.#told = told;
    this.#options.onChange(this.#services);
  }
}

function readFacts(data: unknown): Record<string, string> {
  const entries = (Array.isArray(data) ? data : [data])
    .slice(0, 100)
    .map((entry) => String(entry).slice(0, longestText));
  return Object.fromEntries(
    entries.flatMap((entry) => {
      const at = entry.indexOf("=");
      return at > 0 ? [[entry.slice(0, at).toLowerCase(), entry.slice(at + 1)]] : [];
    }),
  );
}
