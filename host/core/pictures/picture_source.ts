/*
 * Gets a picture by way of the cache, the web and the fitting, and writes the result back to the
 * cache. `get` joins requests of the same name to one load, which runs under a single time limit.
 * Separate limits hold back connections to one origin, fitting, drawing and the memory for long
 * answers, so that a crowd of requests in one of them doesn't use up the others.
 */
import { createHash } from "node:crypto";
import { ParallelLimit, ParallelLimits } from "../../../src/shared/parallel_limit.ts";
import { webAddress } from "../../../src/shared/web_address.ts";
import type { PictureCache } from "../../storage/picture_cache.ts";
import { fetchBytes, type LongAnswers } from "../../web/fetch_bytes.ts";
import { drawPicture, isDrawing } from "./draw_picture.ts";
import { fitPicture, largestPicture, type PictureLimits } from "./fit_picture.ts";
import { MemoryLimit } from "./memory_limit.ts";

export interface WantedPicture extends PictureLimits {
  readonly url: string;
  readonly headers: ReadonlyMap<string, string> | null;
}

/**
 * Counted from the end of the cache read, so waiting for memory or for a turn uses it up, too.
 */
const limitMs = 18_000;
const maxBytes = 32 * 1024 * 1024;
/** For all pictures that are being fetched or fitted, but for short ones. */
const maxBytesInHand = 128 * 1024 * 1024;
const connectionsToOneOrigin = 8;
// Picture work shares its few threads with the host's file access.
const fittedAtOnce = 2;
/**
 * Counted apart from fitting, so that slow SVG pictures don't take the turns of the others.
 */
const drawnAtOnce = 2;
/**
 * These describe one connection or one request's body, not the picture. A `range` passed on could
 * bring a partial answer, whose status 206 is refused below.
 */
const ownToAConnection = /^(host|connection|keep-alive|transfer-encoding|te|upgrade|expect|content-length|range)$/i;

/** Pictures from the cache or the web; the same picture is fetched once for all who ask meanwhile. */
export class PictureSource {
  readonly #cache: PictureCache;
  readonly #loading = new Map<string, Promise<Uint8Array>>();
  readonly #connections = new ParallelLimits(connectionsToOneOrigin);
  readonly #fitting = new ParallelLimit(fittedAtOnce);
  readonly #drawing = new ParallelLimit(drawnAtOnce);
  readonly #memory = new MemoryLimit(maxBytesInHand);
  readonly #closed = new AbortController();

  constructor(cache: PictureCache) {
    this.#cache = cache;
  }

  get(wanted: WantedPicture): Promise<Uint8Array> {
    const name = nameOf(wanted);
    let loading = this.#loading.get(name);
    if (!loading) {
      // There is no `await` between the lookup and `set`, so two callers can't both start a load.
      // The entry goes when the load ends, also after a failure, so the next request tries again.
      loading = this.#load(name, wanted).finally(() => this.#loading.delete(name));
      this.#loading.set(name, loading);
    }
    return loading;
  }

  close(): void {
    this.#closed.abort();
  }

  async #load(name: string, wanted: WantedPicture): Promise<Uint8Array> {
    const kept = await this.#cache.read(name);
    // A kept picture above the limit is fitted anew below, without being fetched again.
    if (kept && kept.length <= largestPicture) return kept;
    // The signal belongs to the load and to none of its callers, as several may be waiting for the
    // same picture.
    const signal = AbortSignal.any([this.#closed.signal, AbortSignal.timeout(limitMs)]);
    // Stays 0 until memory is granted, so that `finally` gives back exactly what was taken:
    // nothing after a cache hit or when the wait was aborted.
    let taken = 0;
    const longAnswers: LongAnswers = {
      // The memory isn't given back here but after the fitting, because the fetched bytes are held
      // until then.
      run: async (takeIn, mostBytes) => {
        await this.#memory.take(mostBytes, signal);
        taken = mostBytes;
        await takeIn();
      },
    };
    try {
      const fitted = await this.#fit(kept ?? (await this.#fetch(wanted, signal, longAnswers)), wanted, signal);
      this.#cache.write(name, fitted);
      return fitted;
    } finally {
      this.#memory.giveBack(taken);
    }
  }

  #fit(bytes: Uint8Array, { width, height }: PictureLimits, signal: AbortSignal): Promise<Uint8Array> {
    const draws = isDrawing(bytes);
    return (draws ? this.#drawing : this.#fitting).run(async () => {
      // The turn may come after the time has run out; then the work isn't begun, and the error
      // keeps the signal's reason.
      signal.throwIfAborted();
      try {
        return await (draws ? drawPicture(bytes, { width, height }, signal) : fitPicture(bytes, { width, height }));
      } catch {
        throw new Error("The answer is no picture");
      }
    });
  }

  #fetch({ url, headers }: WantedPicture, signal: AbortSignal, longAnswers: LongAnswers): Promise<Uint8Array> {
    return this.#connections.run(webAddress(url)?.origin ?? "", async () => {
      const sent = [...(headers ?? [])].filter(([header]) => !ownToAConnection.test(header));
      const answer = await fetchBytes(url, { headers: Object.fromEntries(sent), signal, maxBytes, longAnswers });
      if (answer.status !== 200) throw new Error(`The picture's server answered ${answer.status}`);
      return answer.bytes;
    });
  }
}

/**
 * Names in lower case and in sorted order make equal headers give an equal name. Address and size
 * count as well, so each size of a picture is loaded and kept on its own.
 */
function nameOf({ url, headers, width, height }: WantedPicture): string {
  const sent = [...(headers ?? [])].map(([name, value]) => [name.toLowerCase(), value]).sort();
  return createHash("sha256")
    .update(JSON.stringify([url, width, height, sent]))
    .digest("hex");
}
