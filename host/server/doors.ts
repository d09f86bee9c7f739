import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { pageKeyName } from "../../src/shared/page_key.ts";
import { allOwnAddresses } from "../web/own_addresses.ts";
import { keptKeys, keyOpens, sameText } from "./secret.ts";

/** Decides who is let in: only the page that this host served to somebody who knows the secret. */
export class Doors {
  readonly #secret: string;
  readonly #keys: ReturnType<typeof keptKeys>;
  readonly #listenAddress: string;
  readonly #port: number;

  constructor(secret: string, listenAddress: string, port: number) {
    this.#secret = secret;
    this.#keys = keptKeys(secret);
    this.#listenAddress = listenAddress;
    this.#port = port;
  }

  /** Null when the request may pass, else the reason for refusing it. */
  refusal(request: IncomingMessage): string | null {
    const stranger = this.#strangerRefusal(request);
    if (stranger) return stranger;
    const acts = changesSomething(request);
    if (acts && request.headers.origin === undefined) return "The request names no origin.";
    if (this.#hasCookie(request) && (!acts || this.#hasPageKey(request))) return null;
    return "Open Lumora with the address that `npm start` prints.";
  }

  /** What the browser of a visitor whose address carries a good key is to keep, else null. */
  letIn(request: IncomingMessage, key: string): { readonly cookie: string; readonly pageKey: string } | null {
    if (this.#strangerRefusal(request) || !keyOpens(this.#secret, key)) return null;
    return {
      cookie: `${this.#cookieName}=${this.#keys.cookie}; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict`,
      pageKey: this.#keys.page,
    };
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

  /** Never "localhost": the sample world is there, and cookies reach every port of a host name. */
  #isKnownHost(host: string | undefined): boolean {
    return reachableNames(this.#listenAddress).some(
      (name) => host === hostAndPort(name, this.#port) || (this.#port === 80 && host === name),
    );
  }

  #hasCookie({ headers }: IncomingMessage): boolean {
    const expected = `${this.#cookieName}=${this.#keys.cookie}`;
    return (headers.cookie?.split("; ") ?? []).some((cookie) => sameText(cookie, expected));
  }

  /** Cookies reach every port, and so other servers on this machine; this key doesn't. */
  #hasPageKey({ headers }: IncomingMessage): boolean {
    const key = headers.upgrade === undefined ? headers[pageKeyName] : headers["sec-websocket-protocol"];
    return typeof key === "string" && sameText(key, this.#keys.page);
  }
}

/** The host names that lead to a listening address, this machine's own first. */
export function reachableNames(listenAddress: string): string[] {
  if (listenAddress !== "0.0.0.0" && listenAddress !== "::") return [listenAddress];
  return allOwnAddresses();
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
