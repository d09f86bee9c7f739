import { PlatformError, platform } from "../../platform/index.ts";
import { appName } from "../../shared/app_name.ts";
import { errorText, log } from "../../shared/log.ts";
import { ExplainedError, pickForDevice as pick } from "../../ui_kit/index.ts";

const maxLogBytes = 1_048_576;
const maxStackCharacters = 32_000;
const maxSharedCharacters = 450_000;
const logName = "StartupDiagnostics";

interface DiagnosticFiles {
  readonly log: string;
  readonly state: string;
}

/** Null until the folder is there; every operation then does nothing. */
let files: DiagnosticFiles | null = null;
let sessionId = "";
let hooksInstalled = false;
// What is written outlives the page and its host as it is; only the whole machine's end could cost its last lines.
/** Ends when all lines so far are in the log. Nobody else waits: changes of a file keep the order of the calls. */
let written: Promise<unknown> = Promise.resolve();

/** Opens the trace of this start, and reports when the previous one stopped before its first frame. */
export async function initStartupDiagnostics(): Promise<void> {
  const { directories, files: service, device } = platform();
  const folder = `${directories.support}/diagnostics`;
  const next = { log: `${folder}/startup.log`, state: `${folder}/startup_state.json` };
  const [reportPreviousStart, logSize] = await Promise.all([
    readPreviousStart(next.state),
    service.status(next.log).then((status) => status?.size ?? 0),
    service.createFolder(folder),
  ]);
  if (logSize > maxLogBytes) await rotateLog(next.log);
  files = next;
  reportPreviousStart();
  sessionId = `${Date.now()}000-${Math.floor(Math.random() * 1e6)}`;
  void writeStartupState("starting", "diagnostics_ready");
  void logDiagnostic(
    "SESSION_START",
    `session=${sessionId} platform=web os=${device.systemVersion} runtime=${device.userAgent} ` +
      `release=${!import.meta.env?.DEV} profile=false`,
  );
}

async function rotateLog(path: string): Promise<void> {
  const service = platform().files;
  await service.remove(`${path}.2`);
  if (await service.status(`${path}.1`)) await service.rename(`${path}.1`, `${path}.2`);
  await service.rename(path, `${path}.1`);
}

/** What is answered writes into the log what there is to say about it. */
async function readPreviousStart(path: string): Promise<() => void> {
  try {
    const previous = JSON.parse(await platform().files.readText(path));
    if (previous?.state !== "starting") return () => {};
    const { session, milestone, updatedAt } = previous;
    const message = `session=${session} milestone=${milestone} updatedAt=${updatedAt}`;
    return () => void appendLine("PREVIOUS_STARTUP_INCOMPLETE", message);
  } catch (error) {
    if (error instanceof PlatformError && error.code === "not_found") return () => {};
    return () => void recordStartupError("DIAGNOSTIC_STATE_READ_ERROR", error, { fatal: false });
  }
}

function now(): string {
  return new Date().toISOString();
}

/** Never fails. */
export function logDiagnostic(tag: string, message: string): Promise<void> {
  const text = message.replaceAll("\r\n", "\n").trimEnd();
  log(`[${tag}] ${text}`, { name: logName });
  return appendLine(tag, text);
}

async function appendLine(tag: string, text: string): Promise<void> {
  if (!files) return;
  const line = platform()
    .files.append(files.log, `${now()} [${tag}] ${text}\n`)
    .catch((error) => log(`Could not append diagnostic log: ${errorText(error)}`, { name: logName }));
  written = Promise.all([written, line]);
  await line;
}

/** Never fails. */
export async function writeStartupState(state: string, milestone: string): Promise<void> {
  if (!files) return;
  const text = JSON.stringify({ session: sessionId, state, milestone, updatedAt: now() });
  await platform()
    .files.write(files.state, text)
    .catch((error) => log(`Could not write diagnostic state: ${errorText(error)}`, { name: logName }));
}

/** It reaches the host before whatever the application asks of it next. */
export function markStartupMilestone(name: string, detail = ""): void {
  void logDiagnostic("MILESTONE", detail ? `${name} ${detail}` : name);
  void writeStartupState("starting", name);
}

/** What the root view reports: "ready", "paused" and the like. */
export function recordLifecycle(word: string): void {
  void logDiagnostic("LIFECYCLE", word);
  void writeStartupState(word, word);
}

export function recordStartupError(
  tag: string,
  error: unknown,
  { fatal, context }: { fatal: boolean; context?: string },
): Promise<void> {
  const stack = (error instanceof Error && error.stack) || new Error().stack || "";
  const heading = context === undefined ? `fatal=${fatal}` : `fatal=${fatal} context=${context}`;
  return logDiagnostic(tag, `${heading}\n${errorText(error)}\n${stack.slice(0, maxStackCharacters)}`);
}

/** Errors that nobody caught, in scripts and in promises. */
export function installErrorHooks(target: Pick<Window, "addEventListener"> | undefined = globalThis.window): void {
  if (hooksInstalled || !target) return;
  hooksInstalled = true;
  target.addEventListener("error", (event) => {
    if (event.error) void recordStartupError("UNCAUGHT_ZONE_ERROR", event.error, { fatal: true });
  });
  target.addEventListener("unhandledrejection", (event) => {
    void recordStartupError("PLATFORM_ERROR", event.reason, { fatal: true });
  });
}

/** The log as it is shared: its end, when it is long. */
async function readStartupLog(): Promise<string> {
  await written;
  if (!files || !(await platform().files.status(files.log))) return "";
  const text = await platform().files.readText(files.log);
  if (text.length <= maxSharedCharacters) return text;
  return `... registro recortado a los últimos ${maxSharedCharacters} caracteres ...\n${text.slice(-maxSharedCharacters)}`;
}

export async function shareStartupDiagnostics(): Promise<void> {
  const text = await readStartupLog();
  if (!text) {
    throw new ExplainedError(
      pick("El registro de diagnóstico todavía está vacío.", "The diagnostics log is still empty."),
    );
  }
  await platform().sharing.share({
    text,
    subject: pick(`Diagnóstico de inicio de ${appName}`, `Startup diagnostics of ${appName}`),
    title: pick(`Diagnóstico de ${appName}`, `Diagnostics of ${appName}`),
    fileName: "startup.log",
  });
}
