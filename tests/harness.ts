import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type FrameLocator, type Page } from "playwright-core";
import { afterAll, expect, inject } from "vitest";
import { type HostProcess, launchHost } from "./host_process.ts";

export interface AppOptions {
  readonly tv?: boolean;
  /** Default: 1280 × 800; on a TV 1920 × 1080. */
  readonly viewport?: { readonly width: number; readonly height: number };
  /** Default: a new folder, removed at the end. */
  readonly dataDir?: string;
  /** Beside those of the sample world. */
  readonly settings?: Readonly<Record<string, unknown>>;
  /** Language tag of the browser; default "es-ES". */
  readonly locale?: string;
  /** A device with a touch screen and no mouse. */
  readonly touch?: boolean;
  /** Runs in each document before its own scripts, and knows only what is in it. */
  readonly initScript?: () => void;
}

export interface App {
  readonly page: Page;
  readonly host: HostProcess;
  readonly dataDir: string;
  /** Errors of the page so far; a test that expects some takes them out. */
  readonly errors: string[];
  /** Stops the host, or kills it, and starts it again at the same address with the same data. */
  restartHost(signal?: NodeJS.Signals): Promise<void>;
  /** Closes the page and opens the application in a new one, as its user would: without the secret address. */
  reopenPage(): Promise<void>;
  /** Fails when the page reported errors. */
  close(): Promise<void>;
}

/** Takes out the errors that a test has brought about itself. */
export function expectErrors({ errors }: App, expected: RegExp): void {
  errors.splice(0, errors.length, ...errors.filter((error) => !expected.test(error)));
}

/** The page on top of the others. */
export const inFront = (page: Page) => page.locator(".page-layer:not([inert])");

/** Waits until the film has been sought beyond a second. The controls show its place before it is there. */
export async function filmIsBeyond(player: FrameLocator, second: number): Promise<void> {
  const place = ({ currentTime, seeking }: HTMLVideoElement) => (seeking ? 0 : currentTime);
  await expect.poll(() => player.locator("video").evaluate(place)).toBeGreaterThan(second);
}

let browser: Promise<Browser> | null = null;
const open = new Set<App>();

afterAll(async () => {
  const closed = await Promise.allSettled([...open].map((app) => app.close()));
  await (await browser)?.close();
  for (const result of closed) if (result.status === "rejected") throw result.reason;
});

/** The application as a user has it: a real host, and a page in a real browser. */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const { tv = false, viewport = tv ? { width: 1920, height: 1080 } : { width: 1280, height: 800 } } = options;
  const dataDir = options.dataDir ?? (await mkdtemp(join(tmpdir(), "lumora-test-")));
  const settings = {
    ...inject("sampleSettings"),
    deviceKind: tv ? "tv" : "phone",
    downloadFolder: join(dataDir, "downloads"),
    ...options.settings,
  };
  let host = await launchHost(dataDir, { settings });
  browser ??= chromium.launch({
    executablePath: inject("browserPath"),
    args: ["--disable-background-networking", "--disable-component-update", "--disable-sync", "--no-first-run"],
  });
  const { locale = "es-ES", touch = false } = options;
  const context = await (await browser).newContext({ viewport, locale, hasTouch: touch, isMobile: touch });
  context.setDefaultTimeout(60_000);
  if (options.initScript) await context.addInitScript(options.initScript);
  const errors: string[] = [];
  let wasRestarted = false;
  const openPage = async (address: string) => {
    const page = await context.newPage();
    page.on("pageerror", (error) => errors.push(String(error.stack ?? error)));
    page.on("console", (message) => {
      const isLostHost = wasRestarted && /WebSocket|ERR_CONNECTION/.test(message.text());
      if (message.type() === "error" && !isLostHost) errors.push(`${message.text()} ${message.location().url}`);
    });
    await page.goto(address);
    await page.waitForURL((url) => url.pathname !== "/open");
    return page;
  };
  let page = await openPage(host.address);

  const app: App = {
    dataDir,
    errors,
    get page() {
      return page;
    },
    get host() {
      return host;
    },
    async restartHost(signal) {
      wasRestarted = true;
      await host.stop(signal);
      host = await launchHost(dataDir, { settings, port: Number(new URL(host.origin).port) });
    },
    async reopenPage() {
      await page.close();
      page = await openPage(host.origin);
    },
    async close() {
      if (!open.delete(app)) return;
      await context.close();
      await host.stop();
      if (!options.dataDir) await rm(dataDir, { recursive: true, force: true });
      if (errors.length > 0) throw new Error(`The page reported errors:\n${errors.join("\n")}`);
    },
  };
  open.add(app);
  return app;
}
