import { platform } from "../../platform/index.ts";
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
/** One chain for the log and one for the state, so that lines and states keep the order of the calls. */
let logTail: Promise<void> = Promise.resolve();
let stateTail: Promise<void> = Promise.resolve();

/** Opens the trace of this start, and reports when the previous one stopped before its first frame. */
export async function initStartupDiagnostics(): Promise<void> {
  const { directories, files: service, device } = platform();
  const folder = `${directories.support}/diagnostics`;
  await service.createFolder(folder);
  const next = { log: `${folder}/startup.log`, state: `${folder}/startup_state.json` };
  await rotateLog(next.log);
  await reportPreviousStart(next);
  files = next;
  sessionId = `${Date.now()}000-${Math.floor(Math.random() * 1e6)}`;
  await writeStartupState("starting", "diagnostics_ready");
  await logDiagnostic(
    "SESSION_START",
    `session=${sessionId} platform=web os=${device.systemVersion} runtime=${device.userAgent} ` +
      `release=${!import.meta.env?.DEV} profile=false`,
  );
}

async function rotateLog(path: string): Promise<void> {
  const service = platform().files;
  const status = await service.status(path);
  if (!status || status.size <= maxLogBytes) return;
  await service.remove(`${path}.2`);
  if (await service.status(`${path}.1`)) await service.rename(`${path}.1`, `${path}.2`);
  await service.rename(path, `${path}.1`);
}

async function reportPreviousStart(paths: DiagnosticFiles): Promise<void> {
  const service = platform().files;
  try {
    if (!(await service.status(paths.state))) return;
    const previous = JSON.parse(await service.readText(paths.state));
    if (previous?.state !== "starting") return;
    const { session, milestone, updatedAt } = previous;
    const message = `session=${session} milestone=${milestone} updatedAt=${updatedAt}`;
    await service.append(paths.log, `${now()} [PREVIOUS_STARTUP_INCOMPLETE] ${message}\n`);
  } catch (error) {
    files = paths;
    await recordStartupError("DIAGNOSTIC_STATE_READ_ERROR", error, { fatal: false });
  }
}

function now(): string {
  return new Date().toISOString();
}

/** Never fails. */
export function logDiagnostic(tag: string, message: string): Promise<void> {
  const text = message.replaceAll("\r\n", "\n").trimEnd();
  log(`[${tag}] ${text}`, { name: logName });
  const path = files?.log;
  if (!path) return Promise.resolve();
  const line = `${now()} [${tag}] ${text}\n`;
  logTail = logTail
    .then(() => platform().files.append(path, line))
    .catch((error) => log(`Could not append diagnostic log: ${errorText(error)}`, { name: logName }));
  return logTail;
}

/** Never fails. */
export function writeStartupState(state: string, milestone: string): Promise<void> {
  const path = files?.state;
  if (!path) return Promise.resolve();
  const text = JSON.stringify({ session: sessionId, state, milestone, updatedAt: now() });
  stateTail = stateTail
    .then(() => platform().files.write(path, text))
    .catch((error) => log(`Could not write diagnostic state: ${errorText(error)}`, { name: logName }));
  return stateTail;
}

export async function markStartupMilestone(name: string, detail = ""): Promise<void> {
  await Promise.all([
    logDiagnostic("MILESTONE", detail ? `${name} ${detail}` : name),
    writeStartupState("starting", name),
  ]);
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
  await logTail;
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
