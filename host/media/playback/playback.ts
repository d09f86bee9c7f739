import { ConverterDied, ConverterProcess } from "../converter/converter_process.ts";
import type { ConversionPlan, ConverterCalls } from "../converter/messages.ts";
import { MediaFault } from "../media_fault.ts";
import type { MediaInfo } from "../media_info.ts";
import type { RegisteredSource } from "../source_registry.ts";

type Conversion = ConverterCalls["convert"]["args"];

/** How long the converter may take for a call. */
const LIMITS_MS: Record<keyof ConverterCalls, number> = {
  open: 30_000,
  convert: 20_000,
  header: 10_000,
  segment: 45_000,
  cues: 45_000,
  thumbnail: 15_000,
};

/** One medium being played, with the process that reads it. The process starts when it is needed. */
export class Playback {
  readonly #source: RegisteredSource;
  readonly #address: string;
  readonly #log: (text: string) => void;
  #ready: Promise<ConverterProcess> | null = null;
  #process: ConverterProcess | null = null;
  #media: MediaInfo | null = null;
  #conversion: Conversion | null = null;
  #plan: ConversionPlan | null = null;
  #closed = false;

  constructor(source: RegisteredSource, address: string, log: (text: string) => void) {
    this.#source = source;
    this.#address = address;
    this.#log = log;
  }

  async open(): Promise<MediaInfo> {
    await this.#retryOnce("open", () => this.#readyProcess());
    return this.#media!;
  }

  async convert(conversion: Conversion): Promise<ConversionPlan> {
    if (JSON.stringify(conversion) !== JSON.stringify(this.#conversion)) {
      // A process converts in one way only
      if (this.#conversion !== null) await this.rest();
      this.#conversion = conversion;
      this.#plan = null;
    }
    await this.#retryOnce("convert", async () => {
      const process = await this.#readyProcess();
      this.#plan ??= await process.call("convert", conversion, LIMITS_MS.convert);
    });
    return this.#plan!;
  }

  /** Null until `convert` has been called. */
  get plan(): ConversionPlan | null {
    return this.#plan;
  }

  /** The sound that plays first. */
  get audioIndex(): number {
    return this.#conversion?.audioIndex ?? 0;
  }

  get pid(): number | undefined {
    return this.#process?.alive ? this.#process.pid : undefined;
  }

  get media(): MediaInfo | null {
    return this.#media;
  }

  call<K extends keyof ConverterCalls>(call: K, args: ConverterCalls[K]["args"]): Promise<ConverterCalls[K]["result"]> {
    return this.#retryOnce(call, async () => (await this.#readyProcess()).call(call, args, LIMITS_MS[call]));
  }

  /** Ends the process; the next call starts another one. */
  async rest(): Promise<void> {
    this.#ready = null;
    await this.#process?.close();
  }

  async close(): Promise<void> {
    this.#closed = true;
    await this.rest();
  }

  /** A process that dies is replaced once for each call. */
  async #retryOnce<T>(call: keyof ConverterCalls, action: () => Promise<T>): Promise<T> {
    for (let attempt = 1; ; attempt++) {
      try {
        if (this.#closed) throw new MediaFault("released");
        return await action();
      } catch (error) {
        if (this.#closed) throw new MediaFault("released");
        if (error instanceof ConverterDied && attempt === 1) {
          this.#log(`media: converter ended during "${call}", starting another one`);
          continue;
        }
        // What the origin did says more than what its reader made of it
        const told = error instanceof MediaFault && error.code === "released" ? null : this.#source.fault;
        throw told ?? error;
      }
    }
  }

  #readyProcess(): Promise<ConverterProcess> {
    if (this.#ready !== null && this.#process?.alive) return this.#ready;
    const ready = this.#start();
    this.#ready = ready;
    ready.catch(() => {
      if (this.#ready === ready) void this.rest();
    });
    return ready;
  }

  async #start(): Promise<ConverterProcess> {
    const process = new ConverterProcess();
    this.#process = process;
    this.#media = await process.call("open", { address: this.#address }, LIMITS_MS.open);
    if (this.#conversion !== null) {
      this.#plan = await process.call("convert", this.#conversion, LIMITS_MS.convert);
    }
    return process;
  }
}
