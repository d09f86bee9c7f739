import { signal } from "@preact/signals";
import { itemBoxToJson } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { callEngine, requestEngineData } from "../requests/engine_request.ts";
import type { GeneratorChannel } from "./generator_channel.ts";
import type { InfoMedia } from "./info_media.ts";
import { readOptions } from "./option_resolver.ts";

const limitMs = 30_000;

export interface WantedOptions {
  readonly item: ItemBox;
  readonly currentRoute: string;
  readonly isCast: boolean;
  readonly currProvId: string | null;
  /** Names the request to the engine. */
  readonly requestId: string;
  onOptions(options: readonly InfoMedia[]): void;
  onEnd(): void;
}

/** Asks the engine for the ways to play a title; they come in parts, until the last one or the time limit. */
export class OptionsRequest {
  readonly #wanted: WantedOptions;
  readonly #channel: GeneratorChannel;
  readonly #timer: ReturnType<typeof setTimeout>;
  readonly isRunning = signal(true);

  constructor(wanted: WantedOptions, channel: GeneratorChannel) {
    this.#wanted = wanted;
    this.#channel = channel;
    channel.bindGeneratorResults(wanted.requestId, (page) => {
      const options = readOptions(page.result);
      if (options.length > 0) wanted.onOptions(options);
      if (page.isLast) this.#end();
    });
    this.#timer = setTimeout(() => {
      this.#tellEngine();
      this.#end();
    }, limitMs);
    const { item, currentRoute, isCast, currProvId, requestId } = wanted;
    const args = { itemBox: itemBoxToJson(item), currentRoute, isCast, currProvId, _generatorRequestId: requestId };
    // The options come by themselves; the answer only tells whether the engine could begin
    callEngine({ method: "getInfoMediasOptOrDeepLinks", args }).catch((error) => {
      log(`The engine could not look for options: ${errorText(error)}`);
      this.#end();
    });
  }

  /** Nobody wants the rest; `onEnd` isn't called. */
  cancel(): void {
    if (!this.isRunning.value) return;
    this.#tellEngine();
    this.#stop();
  }

  #end(): void {
    if (!this.isRunning.value) return;
    this.#stop();
    this.#wanted.onEnd();
  }

  #stop(): void {
    clearTimeout(this.#timer);
    this.#channel.close();
    this.isRunning.value = false;
  }

  #tellEngine(): void {
    const args = { _generatorRequestId: this.#wanted.requestId };
    void requestEngineData({ method: "cancelInfoMediasOptOrDeepLinks", args });
  }
}
