import { isIP, isIPv6 } from "node:net";
import type { LineWatch } from "../../src/shared/line_watch.ts";
import { webAddress } from "../../src/shared/web_address.ts";
import { localNetwork } from "./blocked_addresses.ts";
import { originNews } from "./origin_news.ts";
import { hostOf, isSecure, reach, type Witness } from "./witness.ts";

const mostWitnesses = 8;
const mostLasting = 2;
const mostAsked = 5;
const lookEveryMs = 5000;
const mostLooksByName = 6;

interface KnownWitness extends Witness {
  /** It keeps its place and is always asked: the many hosts of one stream would push all others out, and fail together. */
  readonly lasts: boolean;
}

/**
 * The line of this machine to the outside. When a source fails, the source is at fault as long as others answer that have
 * answered before.
 */
export class Line implements LineWatch {
  readonly #log: (line: string) => void;
  readonly #reach: typeof reach;
  /** Outside the local network, in the order in which they are asked. */
  #witnesses: readonly KnownWitness[] = [];
  /** Names in the local network. */
  readonly #near = new Set(["localhost"]);
  /** Of this machine, though what they serve comes from outside. */
  readonly #passedOn = new Set<string>();
  /** The last request didn't even get out. */
  #isCut = false;
  #lastAnswer = {};
  /** That go on at present, by the host in doubt. */
  readonly #looks = new Map<string, Promise<boolean>>();
  /** Null as long as the line is there. */
  #return: PromiseWithResolvers<void> | null = null;
  #nextLook: NodeJS.Timeout | undefined;

  constructor(log: (line: string) => void, reachWitness = reach) {
    this.#log = log;
    this.#reach = reachWitness;
    originNews.on("answered", this.#hearAnswer);
    originNews.on("failed", this.#hearFailure);
    originNews.on("passedOn", this.#hearPassedOn);
  }

  close(): void {
    originNews.off("answered", this.#hearAnswer);
    originNews.off("failed", this.#hearFailure);
    originNews.off("passedOn", this.#hearPassedOn);
    this.#noteReturn();
  }

  /** Without asking anybody. */
  get isKnownGone(): boolean {
    return this.#return !== null;
  }

  async isGone(address: string | null = null): Promise<boolean> {
    const source = address === null ? null : webAddress(address);
    const isOutside = address === null || (source !== null && !this.#isNear(source));
    if (!isOutside || this.#witnesses.length === 0) return false;
    if (this.#return) return true;
    const suspect = source?.host ?? "";
    const look = this.#looks.get(suspect) ?? this.#look(suspect).finally(() => this.#looks.delete(suspect));
    this.#looks.set(suspect, look);
    return look;
  }

  async back(signal?: AbortSignal): Promise<void> {
    signal?.throwIfAborted();
    if (!this.#return) return;
    const { promise, reject } = Promise.withResolvers<never>();
    const stop = () => reject(signal?.reason);
    signal?.addEventListener("abort", stop);
    await Promise.race([promise, this.#return.promise]).finally(() => signal?.removeEventListener("abort", stop));
  }

  readonly #hearAnswer = (address: URL, ip: string): void => {
    if (isLocal(ip)) {
      // The login page of a network may answer to every name
      if (!this.#witnesses.some(({ origin }) => origin.hostname === address.hostname)) this.#near.add(address.hostname);
      return;
    }
    this.#near.delete(address.hostname);
    const others = this.#witnesses.filter(({ origin }) => origin.host !== address.host);
    const known = this.#witnesses.find(({ origin }) => origin.host === address.host);
    const lasts = known?.lasts || (isSecure(address) && others.filter((one) => one.lasts).length < mostLasting);
    const heard = known?.lasts && !isSecure(address) ? known : { origin: new URL(address.origin), ip, lasts };
    this.#witnesses = [heard, ...others].sort(lastingFirst).slice(0, mostWitnesses);
    // The login page of a network answers in everybody's name, but has nobody's certificate
    if (!isSecure(address) && others.some(({ origin }) => isSecure(origin))) return;
    this.#isCut = false;
    this.#lastAnswer = {};
    this.#noteReturn();
  };

  readonly #hearFailure = (address: URL, isCut: boolean): void => {
    if (!this.#isNear(address)) this.#isCut = isCut;
  };

  readonly #hearPassedOn = ({ host }: URL): void => {
    this.#passedOn.add(host);
  };

  #isNear(address: URL): boolean {
    if (this.#passedOn.has(address.host)) return false;
    const host = hostOf(address);
    return this.#near.has(host) || (isIP(host) !== 0 && isLocal(host));
  }

  async #look(suspect: string): Promise<boolean> {
    const lastAnswer = this.#lastAnswer;
    const others = this.#witnesses.filter(({ origin }) => origin.host !== suspect);
    // One that is silent may itself be at fault
    if (others.length < 2 && !this.#isCut) return false;
    // Names may be all that is missing
    if ((await this.#hasAnswer(others, this.#isCut)) || this.#lastAnswer !== lastAnswer) return false;
    if (!this.#return) {
      this.#log("The line to the outside is gone");
      this.#return = Promise.withResolvers();
      this.#lookLater();
    }
    return true;
  }

  #lookLater(looksByName = mostLooksByName): void {
    this.#nextLook = setTimeout(async () => {
      const awaited = this.#return;
      // On some systems only requests themselves can find names: after a while they are to try again
      const isBack = await this.#hasAnswer(this.#witnesses, this.#isCut && looksByName > 0);
      if (this.#return !== awaited) return;
      if (isBack) this.#noteReturn();
      else this.#lookLater(looksByName - 1);
    }, lookEveryMs).unref();
  }

  #noteReturn(): void {
    clearTimeout(this.#nextLook);
    if (!this.#return) return;
    this.#log("The line to the outside is back");
    this.#return.resolve();
    this.#return = null;
  }

  async #hasAnswer(witnesses: readonly KnownWitness[], isByName: boolean): Promise<boolean> {
    const secure = witnesses.filter(({ origin }) => isSecure(origin));
    const others = witnesses.filter(({ origin }) => !isSecure(origin));
    const asked = (secure.length > 1 ? secure : [...secure, ...others]).toSorted(lastingFirst).slice(0, mostAsked);
    const hasAnswer = await Promise.any(asked.map((witness) => this.#reach(witness, isByName))).then(
      () => true,
      () => false,
    );
    // The next look is for others first
    if (!hasAnswer) this.#witnesses = [...this.#witnesses.filter((one) => !asked.includes(one)), ...asked];
    return hasAnswer;
  }
}

function lastingFirst(a: KnownWitness, b: KnownWitness): number {
  return Number(b.lasts) - Number(a.lasts);
}

function isLocal(ip: string): boolean {
  return localNetwork.check(ip, isIPv6(ip) ? "ipv6" : "ipv4");
}
