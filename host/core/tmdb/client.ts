import { setTimeout as sleep } from "node:timers/promises";
import { fetchBytes } from "../../web/fetch_bytes.ts";
import { type Fields, fieldsOf } from "./fields.ts";

export interface TmdbOptions {
  /** Base address of a service in the shape of TMDB's, with or without the "/3" of its version. */
  readonly tmdbApiUrl: string;
  /** An API key or a read access token. */
  readonly tmdbApiKey: string;
  /** For one question, retries included; 9000 by default. */
  readonly limitMs?: number;
}

const keepMs = 60 * 60_000;
const keptAnswers = 150;
const maxBytes = 8 * 1024 * 1024;
const attempts = 3;

/** Asks the title service; equal questions are asked once and their answers kept for an hour. */
export class TmdbClient {
  readonly #options: TmdbOptions;
  readonly #answers = new Map<string, { until: number; answer: Promise<Fields | null> }>();
  readonly #closed = new AbortController();

  constructor(options: TmdbOptions) {
    this.#options = options;
  }

  /** Null when the service knows no such record; throws when it can't be asked. */
  get(path: string, query: Readonly<Record<string, string>> = {}): Promise<Fields | null> {
    const base = this.#options.tmdbApiUrl.replace(/\/+$/, "").replace(/\/3$/, "");
    const address = `${base}/3/${path}?${new URLSearchParams(query)}`;
    const kept = this.#answers.get(address);
    this.#answers.delete(address);
    const entry =
      kept && kept.until > Date.now() ? kept : { until: Date.now() + keepMs, answer: this.#ask(base, address) };
    // Again at the end: the answers used longest ago go first.
    this.#answers.set(address, entry);
    if (this.#answers.size > keptAnswers) this.#answers.delete(this.#answers.keys().next().value!);
    entry.answer.catch(() => {
      if (this.#answers.get(address) === entry) this.#answers.delete(address);
    });
    return entry.answer;
  }

  close(): void {
    this.#closed.abort();
  }

  async #ask(base: string, address: string): Promise<Fields | null> {
    if (!base) throw new Error("No title service is configured");
    const signal = AbortSignal.any([this.#closed.signal, AbortSignal.timeout(this.#options.limitMs ?? 9000)]);
    const key = this.#options.tmdbApiKey;
    // Access tokens consist of three parts; keys are plain.
    const isToken = key.includes(".");
    const url = isToken || !key ? address : `${address}&${new URLSearchParams({ api_key: key })}`;
    const headers: Record<string, string> = { accept: "application/json" };
    if (isToken) headers.authorization = `Bearer ${key}`;

    for (let attempt = 1; ; attempt++) {
      const answer = await fetchBytes(url, { headers, signal, maxBytes });
      if (answer.status === 404) return null;
      if (answer.status === 200) return fieldsOf(parse(answer.bytes));
      const passing = answer.status === 429 || answer.status >= 500;
      if (!passing || attempt === attempts) throw new Error(`The title service answered ${answer.status}`);
      const asked = Number(answer.headers.get("retry-after")) * 1000;
      try {
        await sleep(asked > 0 ? asked : 250 * attempt, null, { signal });
      } catch {
        throw new Error(`The title service answered ${answer.status}`);
      }
    }
  }
}

function parse(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    throw new Error("The title service sent no JSON");
  }
}
