import { ParallelLimit } from "../../../../src/shared/parallel_limit.ts";
import { headersOfBrowser } from "../../../web/browser_profiles.ts";
import { fetchBytes } from "../../../web/fetch_bytes.ts";

const longestRequestMs = 60_000;
const largestAnswer = 16 * 1024 * 1024;
const longAnswers = new ParallelLimit(8);

/** Answers {status, body} as JSON text. Any status is an answer. */
export async function requestForScript(url: string, optionsJson: string): Promise<string> {
  const options = JSON.parse(optionsJson) ?? {};
  const headers = new Headers(typeof options.impersonate === "string" ? headersOfBrowser(options.impersonate) : {});
  for (const [name, value] of Object.entries(options.headers ?? {})) {
    if (value !== null) headers.set(name, String(value));
  }
  const { status, bytes } = await fetchBytes(url, {
    method: String(options.method ?? "GET"),
    redirect: options.redirect ?? "follow",
    headers,
    body: options.body === undefined || options.body === null ? null : String(options.body),
    signal: AbortSignal.timeout(longestRequestMs),
    maxBytes: largestAnswer,
    longAnswers,
  });
  return JSON.stringify({ status, body: new TextDecoder().decode(bytes) });
}
