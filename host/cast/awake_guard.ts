import { type ChildProcess, spawn } from "node:child_process";
import { appName } from "../../src/shared/app_name.ts";

/** The number means: from now on, the system is needed. That holds until the thread that says so ends. */
const windowsKeeper = [
  `Add-Type -Namespace ${appName} -Name Power -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'`,
  `[${appName}.Power]::SetThreadExecutionState([uint32]2147483649)`,
  `Wait-Process -Id ${process.pid}`,
].join("; ");

/** Programs that keep the machine awake until they end, which they do with this process. */
const keepers: Partial<Record<NodeJS.Platform, readonly string[]>> = {
  linux: ["systemd-inhibit", "--what=idle:sleep", `--who=${appName}`, "--why=Sending to a receiver", "cat"],
  win32: ["powershell.exe", "-NoProfile", "-NonInteractive", "-Command", windowsKeeper],
  darwin: ["caffeinate", "-i", "-w", String(process.pid)],
};

/** Keeps the machine and its network awake while anybody holds it. Where the system has no means, it changes nothing. */
export class AwakeGuard {
  readonly #holders = new Map<string, number>();
  #keeper: ChildProcess | null = null;

  /** Each holder may hold it several times, and then has to let go as often. */
  hold(holder: string): void {
    this.#holders.set(holder, (this.#holders.get(holder) ?? 0) + 1);
    this.#keeper ??= keepAwake();
  }

  letGo(holder: string): void {
    const rest = (this.#holders.get(holder) ?? 0) - 1;
    if (rest > 0) this.#holders.set(holder, rest);
    else this.end(holder);
  }

  /** However often it is held. */
  end(holder: string): void {
    this.#holders.delete(holder);
    if (this.#holders.size > 0) return;
    this.#keeper?.stdin?.end();
    this.#keeper?.kill();
    this.#keeper = null;
  }

  close(): void {
    for (const holder of [...this.#holders.keys()]) this.end(holder);
  }
}

function keepAwake(): ChildProcess | null {
  const [program, ...options] = keepers[process.platform] ?? [];
  if (!program) return null;
  const keeper = spawn(program, options, { stdio: ["pipe", "ignore", "ignore"], windowsHide: true });
  keeper.on("error", () => {});
  keeper.stdin?.on("error", () => {});
  keeper.unref();
  return keeper;
}
