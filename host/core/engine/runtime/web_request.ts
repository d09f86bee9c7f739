import { readBody } from "../limited_body.ts";
import { headersOfBrowser } from "./browser_profiles.ts";

const longestRequestMs = 60_000;
const largestAnswer = 16 * 1024 * 1024;

/** Answers {status, body} as JSON text. Any status is an answer. */
export async function requestForScript(url: string, optionsJson: string): Promise<string> {
  const address = URL.parse(url);
  if (!address || !/^https?:$/.test(address.protocol)) throw new Error("Only http and https addresses can be fetched");
  const options = JSON.parse(optionsJson) ?? {};
  const headers = new Headers(typeof options.impersonate === "string" ? headersOfBrowser(options.impersonate) : {});
  for (const [name, value] of Object.entries(options.headers ?? {})) {
    if (value !== null) headers.set(name, String(value));
  }
  const response = await fetch(address, {
    method: String(options.method ?? "GET"),
    redirect: options.redirect ?? "follow",
    headers,
    body: options.body === undefined || options.body === null ? null : String(options.body),
    signal: AbortSignal.timeout(longestRequestMs),
  });
  const body = new TextDecoder().decode(await readBody(response, largestAnswer));
  return JSON.stringify({ status: response.status, body });
}
