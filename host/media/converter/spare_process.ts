import { ConverterProcess } from "./converter_process.ts";

/** A process that nobody has needed by then costs more memory than it is worth. */
const keptMs = 900_000;

/** Keeps one converting process ready, since starting it takes longer than opening a film with it. */
export class SpareProcess {
  #process: ConverterProcess | null = null;
  #end: NodeJS.Timeout | undefined;

  /** Something will soon be played. */
  prepare(): void {
    if (!this.#process?.alive) this.#process = new ConverterProcess();
    clearTimeout(this.#end);
    this.#end = setTimeout(() => void this.close(), keptMs).unref();
  }

  take(): ConverterProcess {
    const process = this.#process;
    this.#process = null;
    return process?.alive ? process : new ConverterProcess();
  }

  async close(): Promise<void> {
    clearTimeout(this.#end);
    const process = this.#process;
    this.#process = null;
    await process?.close();
  }
}
