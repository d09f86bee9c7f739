import { CookieJar } from "tough-cookie";
import type { OriginCookies } from "../../media/relay/origin_request.ts";

const mostSessions = 50;

/** The cookies of sites, for each session that the application names. The least recently used ones are forgotten. */
export class CookieSessions {
  readonly #sessions = new Map<string, OriginCookies>();

  /** Undefined without a name: then no cookies are kept. */
  find(name: string): OriginCookies | undefined {
    if (name === "") return undefined;
    const session = this.#sessions.get(name) ?? keepCookies();
    this.#sessions.delete(name);
    this.#sessions.set(name, session);
    if (this.#sessions.size > mostSessions) this.#sessions.delete(this.#sessions.keys().next().value!);
    return session;
  }
}

function keepCookies(): OriginCookies {
  const jar = new CookieJar();
  return {
    headerFor: ({ href }) => jar.getCookieStringSync(href),
    keep({ href }, received) {
      for (const cookie of received) jar.setCookieSync(cookie, href, { ignoreError: true });
    },
  };
}
