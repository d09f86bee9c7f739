import { addJsBridgeHandler } from "../../core_bridge/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";

/** One partial answer of an engine generator. */
export interface PageResult {
  readonly isLast: boolean;
  readonly result: unknown;
}

/** Hears the partial results of one request at a time; those of others are left to their own channels. */
export class GeneratorChannel {
  #requestId: string | null = null;
  #remove: (() => void) | null = null;

  /** Listens to this request instead of the one before. */
  bindGeneratorResults(requestId: string, take: (page: PageResult) => void): void {
    this.close();
    this.#requestId = requestId;
    this.#remove = addJsBridgeHandler((payload) => {
      if (!isJsonObject(payload) || payload.action !== "ResultGenerator") return null;
      if (payload._generatorRequestId !== this.#requestId) return null;
      const page = payload.resultGenerator;
      if (!isJsonObject(page) || typeof page.isLast !== "boolean") throw new TypeError("A partial result is malformed");
      take({ isLast: page.isLast, result: page.result });
      return {};
    });
  }

  close(): void {
    this.#remove?.();
    this.#remove = null;
    this.#requestId = null;
  }
}
