import type { IncomingMessage } from "node:http";

/** The most that one request follows. */
export const mostRedirects = 10;

const redirects = [301, 302, 303, 307, 308];
const credentials = ["authorization", "cookie", "proxy-authorization"];

/** Where the answer sends its request on, relative to the address that was asked; null when it doesn't. */
export function redirectOf({ statusCode = 0, headers }: IncomingMessage): string | null {
  return redirects.includes(statusCode) ? (headers.location ?? null) : null;
}

/** Whether a header is meant for one site only, and stays behind when a redirect leaves it. */
export function isCredential(header: string): boolean {
  return credentials.includes(header.toLowerCase());
}
