import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { networkInterfaces } from "node:os";
import { keyOpens, sameText } from "./secret.ts";

/** Decides who is let in: only the page that this host served to somebody who knows the secret. */
export class Doors {
  readonly #secret: string;
  readonly #listenAddress: string;
  readonly #port: number;

  constructor(secret: string, listenAddress: string, port: number) {
    this.#secret = secret;
    this.#listenAddress = listenAddress;
    this.#port = port;
  }

  /** Null when the request may pass, else the reason for refusing it. */
  refusal(request: IncomingMessage): string | null {
    const stranger = this.#strangerRefusal(request);
    if (stranger) return stranger;
    if (request.headers.origin === undefined && changesSomething(request)) return "The request names no origin.";
    if (!this.#hasCookie(request)) return "Open Lumora with the address that `npm start` prints.";
    return null;
  }

  /** The cookie for a visitor whose address carries a good key, else null. */
  cookieFor(request: IncomingMessage, key: string): string | null {
    if (this.#strangerRefusal(request) || !keyOpens(this.#secret, key)) return null;
    return `${this.#cookieName}=${this.#secret}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict`;
  }

  get #cookieName(): string {
    return `lumora-${this.#port}`;
  }

  #strangerRefusal({ headers }: IncomingMessage): string | null {
    if (!this.#isKnownHost(headers.host)) return "This host name is not known here.";
    if (headers.origin !== undefined && headers.origin !== `http://${headers.host}`) {
      return "Another site may not use Lumora.";
    }
    return null;
  }

  /** Never "localhost": cookies reach every port of a host name, and other servers run under that one. */
  #isKnownHost(host: string | undefined): boolean {
    return reachableNames(this.#listenAddress).some(
      (name) => host === hostAndPort(name, this.#port) || (this.#port === 80 && host === name),
    );
  }

  #hasCookie(request: IncomingMessage): boolean {
    const prefix = `${this.#cookieName}=`;
    const cookies = request.headers.cookie?.split("; ") ?? [];
    return cookies.some((cookie) => cookie.startsWith(prefix) && sameText(cookie.slice(prefix.length), this.#secret));
  }
}

/** The host names that lead to a listening address, this machine's own first. */
export function reachableNames(listenAddress: string): string[] {
  if (listenAddress !== "0.0.0.0" && listenAddress !== "::") return [listenAddress];
  const addresses = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  return addresses
    .filter(({ family }) => family === "IPv4")
    .sort((a, b) => Number(b.internal) - Number(a.internal))
    .map(({ address }) => address);
}

/** Whether only this machine can reach what listens there. */
export function isOwnAddress(listenAddress: string): boolean {
  return listenAddress.startsWith("127.") || listenAddress === "::1";
}

export function hostAndPort(host: string, port: number): string {
  return `${isIP(host) === 6 ? `[${host}]` : host}:${port}`;
}

function changesSomething({ method, headers }: IncomingMessage): boolean {
  return headers.upgrade !== undefined || (method !== "GET" && method !== "HEAD");
}
