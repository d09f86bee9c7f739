import { ConverterDied, type ConverterProcess } from "../converter/converter_process.ts";
import type { ConverterCalls, MediaAddress, StreamBeginning, Treatments } from "../converter/messages.ts";
import { MediaFault } from "../media_fault.ts";
import type { MediaInfo } from "../media_info.ts";
import type { RegisteredSource } from "../source_registry.ts";

/** How long the converter may take for a call. */
const limitsMs: Record<keyof ConverterCalls, number> = {
  open: 30_000,
  begin: 45_000,
  more: 45_000,
  piece: 45_000,
  cues: 45_000,
  thumbnail: 15_000,
  still: 15_000,
};

/** One medium being played, with the process that reads it. The process starts when it is needed. */
export class Playback {
  readonly #source: RegisteredSource;
  readonly #address: MediaAddress;
  readonly #log: (text: string) => void;
  readonly #startProcess: () => ConverterProcess;
  #ready: Promise<ConverterProcess> | null = null;
  #process: ConverterProcess | null = null;
  #media: MediaInfo | null = null;
  #treatments: Treatments = { video: "encode", audio: [] };
  #closed = false;

  constructor(
    source: RegisteredSource,
    address: MediaAddress,
    log: (text: string) => void,
    startProcess: () => ConverterProcess,
  ) {
    this.#startProcess = startProcess;
    this.#source = source;
    this.#address = address;
    this.#log = log;
  }

  async open(): Promise<MediaInfo> {
    await this.#retryOnce("open", () => this.#readyProcess());
    return this.#media!;
  }

  /** As far as its reader knows. */
  get isEndless(): boolean {
    return this.#media?.durationMs === 0;
  }

  /** How the tracks are converted from the next `begin` on. */
  set treatments(treatments: Treatments) {
    this.#treatments = treatments;
  }

  begin(fromMs: number, audioIndex: number): Promise<StreamBeginning> {
    return this.call("begin", { fromMs, audioIndex, treatments: this.#treatments });
  }

  /** A stream ends with its process: another one would know nothing of it. */
  async more(stream: number): Promise<Uint8Array | null> {
    const process = this.#process;
    if (this.#ready === null) throw new MediaFault("released");
    if (!process?.alive) throw new ConverterDied();
    return process.call("more", { stream }, limitsMs.more).catch((error) => {
      if (this.#ready === null) throw new MediaFault("released");
      this.#fail(error);
    });
  }

  get pid(): number | undefined {
    return this.#process?.alive ? this.#process.pid : undefined;
  }

  call<K extends keyof ConverterCalls>(call: K, args: ConverterCalls[K]["args"]): Promise<ConverterCalls[K]["result"]> {
    return this.#retryOnce(call, async () => (await this.#readyProcess()).call(call, args, limitsMs[call]));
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
        this.#fail(error);
      }
    }
  }

  /** What the origin did says more than what its reader made of it. */
  #fail(error: unknown): never {
    const isReleased = error instanceof MediaFault && error.code === "released";
    throw (isReleased ? null : this.#source.fault) ?? error;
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
    const process = this.#startProcess();
    this.#process = process;
    process.isWaiting = () => this.#source.isPlaying && this.#source.fault !== null;
    this.#media = await process.call("open", { address: this.#address }, limitsMs.open);
    return process;
  }
}
