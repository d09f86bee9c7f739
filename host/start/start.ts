/*
 * Starts the host, or joins one that already runs. Arguments, environment and settings file are
 * read first; a host that holds the data folder is then presented as it is, and otherwise an
 * installed version may take over. Only when neither happens does this process prepare the folder,
 * the page and the sample and become the host itself. An error that is thrown on the way ends up
 * as one logged message and exit status 1.
 */
import { rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { errorText } from "../../src/shared/log.ts";
import { installedVersion } from "../channels/update/installed_version.ts";
import { hostAndPort, reachableNames } from "../server/doors.ts";
import { passingKey, secretOf } from "../server/secret.ts";
import {
  defaultDataFolder,
  readSettings,
  settingsBesideSample,
  settingsOfEnvironment,
  settingsOfFile,
  standInNames,
} from "../settings.ts";
import { makeDataFolder, runningHost } from "../storage/data_folder.ts";
import { unfinishedName } from "../storage/replace_file.ts";
import { openWindow } from "./open_window.ts";
import { buildPageIfNeeded } from "./page_build.ts";
import { readyMessage, runVersion } from "./run_version.ts";
import { startSampleTelevision } from "./sample_television.ts";
import { type SampleWorld, startSampleWorld } from "./sample_world.ts";

const neededBytes = 64 * 1024;

const log = (line: string) => console.error(line);

try {
  await start();
} catch (error) {
  log(errorText(error));
  process.exit(1);
}

async function start(): Promise<void> {
  const { port, dataFolder, opens, tv, receivers } = readArguments();
  // The same list goes to readSettings, standInNames and settingsBesideSample, so keep it in one
  // place and in this order.
  const sources = [tv ? { deviceKind: "tv" } : {}, settingsOfEnvironment(), settingsOfFile(dataFolder, log)];
  const { listenAddress, browserPath, deviceKind, tmdbApiKey } = readSettings(...sources);
  /** Answers a function that closes the window again. */
  const present = async (origin: string) => {
    const secret = await secretOf(dataFolder);
    const port = Number(new URL(origin).port || 80);
    for (const name of reachableNames(listenAddress)) {
      console.log(`Lumora: http://${hostAndPort(name, port)}/open?key=${secret}`);
    }
    // Connected only when started with a channel, as runVersion does. From this message on, the
    // starting process passes on a failing exit status instead of running its own version.
    if (process.connected) process.send?.(readyMessage);
    const window = { dataFolder, browserPath, isTv: deviceKind === "tv", log };
    if (!opens) return () => {};
    // A window that fails is no reason to stop: callers get a function that does nothing and can
    // call it all the same.
    return openWindow(`${origin}/open?key=${passingKey(secret)}`, window).catch((error: unknown) => {
      log(`The window could not be opened: ${errorText(error)}`);
      return () => {};
    });
  };
  const turnOnTelevision = () =>
    receivers ? startSampleTelevision({ dataFolder: join(dataFolder, "sample"), browserPath, opens, log }) : null;
  // While the folder is locked but no address is announced, this waits up to ten seconds, then
  // goes on as if nobody ran.
  const running = await runningHost(dataFolder);
  if (running) {
    await present(running);
    await turnOnTelevision();
    return;
  }
  const newer = await installedVersion(dataFolder);
  if (newer) {
    // Null comes only from a failure before readiness: status 1 then falls through to this
    // version, while status 1 after the ready message ends this process too.
    const status = await runVersion(newer);
    if (status !== null) process.exit(status);
    log("The installed update does not start; this version runs instead.");
  }

  // Before anybody else makes it.
  makeDataFolder(dataFolder);
  // Needs makeDataFolder first, since the probe lies in the "host" folder that it creates.
  checkSpace(dataFolder);
  await buildPageIfNeeded(() => console.log("Building the page…"));
  const missing = standInNames(...sources);
  const [sample, { startHost, closeOnSignals }] = await Promise.all([
    missing.length > 0 ? startSample(dataFolder) : null,
    import("../main.ts"),
  ]);
  const settings = settingsBesideSample(sample?.settings ?? {}, ...sources);
  if (tmdbApiKey !== "" && missing.includes("tmdbApiKey")) {
    log("Your tmdbApiKey waits for an engineUrl: the titles of the sample catalogue have data of their own.");
  }
  const television = await turnOnTelevision();
  try {
    // `end` gets its value only once startHost has resolved, so onExit must not be called earlier.
    const host = await startHost({ dataFolder, port, settings, log, onExit: (status) => end(status) });
    // Replaced once there is a window; a signal may come before that.
    let closeWindow = () => {};
    const end = closeOnSignals(async () => {
      // The host is awaited before the sample goes, so it can still reach those services while it
      // closes.
      closeWindow();
      await host.close();
      television?.close();
      sample?.close();
    });
    closeWindow = await present(host.origin);
  } catch (error) {
    television?.close();
    sample?.close();
    const reason = refusedAddress(error as NodeJS.ErrnoException, port, settings.listenAddress);
    throw reason === null ? error : new Error(reason);
  }
}

/** Fails with one sentence, before each part does so in its own words. */
function checkSpace(dataFolder: string): void {
  const probe = unfinishedName(join(dataFolder, "host", "space"));
  try {
    // Real bytes, since an empty file can often be made on a full disk.
    writeFileSync(probe, Buffer.alloc(neededBytes));
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // EDQUOT is a user's used-up quota. Other errors, such as missing rights, go on unchanged.
    if (code !== "ENOSPC" && code !== "EDQUOT") throw error;
    throw new Error(`The disk with ${dataFolder} is full. Free some space, then start Lumora again.`);
  } finally {
    rmSync(probe, { force: true });
  }
}

/** Null when that isn't the trouble. */
function refusedAddress({ code, syscall }: NodeJS.ErrnoException, port: number, name: string): string | null {
  // A name that can't be resolved fails in getaddrinfo; an address that no interface has gives
  // EADDRNOTAVAIL.
  if (syscall === "getaddrinfo" || code === "EADDRNOTAVAIL" || code === "EINVAL") {
    return `Lumora can't listen on "${name}": this machine has no such address. Change the setting listenAddress.`;
  }
  if (syscall !== "listen") return null;
  const other = (free: number) => `Choose another one: npm start -- --port ${free}`;
  if (code === "EADDRINUSE") return `Another program uses port ${port}. ${other(port + 1)}`;
  // Those below 1024, or any that Windows reserved; these come in hundreds.
  return code === "EACCES"
    ? `The system keeps port ${port} for itself. ${other(port < 60_000 ? port + 1000 : 4680)}`
    : null;
}

function startSample(dataFolder: string): Promise<SampleWorld | null> {
  // Caught here, since a rejection would fail the whole Promise.all in start.
  return startSampleWorld(join(dataFolder, "sample"), log).catch((error: Error) => {
    log(`${error.message} Lumora runs without it.`);
    return null;
  });
}

function readArguments() {
  try {
    // Throws for unknown options as well, so these get the usage line too.
    const { values } = parseArgs({
      options: {
        port: { type: "string", default: "4680" },
        data: { type: "string", default: defaultDataFolder() },
        "no-open": { type: "boolean", default: false },
        tv: { type: "boolean", default: false },
        receivers: { type: "boolean", default: false },
      },
    });
    const port = Number(values.port);
    // "abc" becomes NaN and fails the first test, as 80.5 does. 0 passes, with which the system
    // picks a free port.
    if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`${values.port} is no port`);
    const { tv, receivers } = values;
    // Absolute, as makeDataFolder compares it with the resolved default folder.
    return { port, dataFolder: resolve(values.data), opens: !values["no-open"], tv, receivers };
  } catch (error) {
    throw new Error(
      `${(error as Error).message}\nUsage: npm start -- [--port N] [--data DIR] [--no-open] [--tv] [--receivers]`,
    );
  }
}
