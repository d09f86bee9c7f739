/*
 * Takes the app from its launch to the first frame. The kind of device and the settings are asked
 * for while the diagnostics start; then the native core, its stored resources, the services, the
 * picture budget and the root view follow in this order. What is drawn is left to the views that
 * the caller passes in. An error in these steps is recorded and ends in showFailure(), while
 * diagnostics that can't initialize are only logged.
 */
import { applyLaunchHold, readLaunchHold } from "../../ads/placements/launch_hold.ts";
import {
  appCoreSignalHandlers,
  askCore,
  attachPlayerSignalHandlers,
  startNativeCore,
} from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { put } from "../../services/registry.ts";
import { appName } from "../../shared/app_name.ts";
import { errorText, log } from "../../shared/log.ts";
import { ExplainedError, pickForDevice, pictureCache } from "../../ui_kit/index.ts";
import {
  initStartupDiagnostics,
  installErrorHooks,
  logDiagnostic,
  markStartupMilestone,
  recordStartupError,
  writeStartupState,
} from "../diagnostics/startup_log.ts";
import { NotificationService } from "../notifications/notification_service.ts";
import { FrameTimingSampler } from "../renderer/frame_timing_sampler.ts";
import { resolveTvMode } from "../settings/tv_mode.ts";
import { configureImageCache } from "./image_cache_budget.ts";
import { initializeGlobals } from "./services.ts";
import { readSettings } from "./settings.ts";

export interface StartupViews {
  /** Comes before the others, as soon as the kind of device is known. */
  layOut(isTv: boolean): void;
  /** Ends when the first frame is drawn. */
  showRoot(): Promise<void>;
  /**
   * Gets an ExplainedError with words for the user when the stored resources didn't open, and
   * otherwise whatever the start threw.
   */
  showFailure(error: unknown): void;
}

/** Starts the application; a start that can't go on ends on a screen that says why. */
export async function runGuardedStartup(views: StartupViews): Promise<void> {
  // Asked together with what the diagnostics ask: each answer takes its time when the host is far
  const surroundings = Promise.all([resolveTvMode(), readSettings()]);
  // bootstrap() awaits the same promise later and meets the error there. Until then the
  // diagnostics and the core are awaited, and without this handler an early failure would count as
  // an unhandled rejection.
  surroundings.catch(() => {});
  try {
    await initStartupDiagnostics();
  } catch (error) {
    log(`Persistent diagnostics could not initialize: ${errorText(error)}`);
  }
  installErrorHooks();
  try {
    markStartupMilestone("bootstrap_begin");
    await bootstrap(views, surroundings);
  } catch (error) {
    await recordStartupError("BOOTSTRAP_FATAL", error, { fatal: true });
    views.showFailure(error);
  }
}

async function bootstrap(views: StartupViews, surroundings: Promise<[isTv: boolean, ...unknown[]]>): Promise<void> {
  markStartupMilestone("native_core_starting");
  const handlers = appCoreSignalHandlers();
  // The player's handlers join the object before the core receives it, so that the core starts
  // with one set for both.
  attachPlayerSignalHandlers(handlers);
  await startNativeCore(handlers);
  markStartupMilestone("native_core_started");

  // A failed detection or settings call surfaces here, after the core has started, and leads to
  // the failure screen.
  const [isTv] = await surroundings;
  views.layOut(isTv);
  // An answer of "not initialized" and a failed request both come back as false. The throw must
  // stay ahead of initializeGlobals(), which loads saved options and also deletes stored items.
  if (!(await checkNativeResources(isTv))) {
    throw new ExplainedError(
      pickForDevice(
        `${appName} no pudo abrir todos los recursos persistentes. Se detuvo el inicio para proteger favoritos, historial y progresos.`,
        `${appName} could not open everything that it keeps. The start was stopped to protect favorites, history, and progress.`,
      ),
    );
  }
  markStartupMilestone("globals_initialize_begin");
  // The read begins here but is awaited only once the services stand, so it runs beside their
  // setup. A television has no launch hold.
  const launchHold = isTv ? null : readLaunchHold();
  await initializeGlobals(isTv);
  markStartupMilestone("globals_initialize_complete");

  const budget = configureImageCache(isTv);
  pictureCache.maxEntries = budget.entries;
  pictureCache.maxBytes = budget.bytes;
  if (launchHold) applyLaunchHold(await launchHold);

  await views.showRoot();
  await reportAppReady();
  new FrameTimingSampler();
  void put("notificationService", new NotificationService()).initialize();
}

async function reportAppReady(): Promise<void> {
  await Promise.all([
    logDiagnostic("APP_READY", "The first frame was rendered"),
    writeStartupState("ready", "first_frame"),
  ]);
}

/** Whether the core opened everything that it keeps. */
async function checkNativeResources(isTv: boolean): Promise<boolean> {
  const name = appName.toLowerCase();
  try {
    markStartupMilestone(`${name}_resources_path_resolving`);
    const request = { path: platform().directories.support, deviceParameter: isTv ? 12 : 35, fixedParameter: 70 };
    const { initialized } = await askCore("GetResourcesReq", request, "GetResourcesResp", { timeoutMs: 15_000 });
    markStartupMilestone(`${name}_resources_response`, `initialized=${initialized}`);
    return initialized;
  } catch (error) {
    log(`${appName} initialization failed: ${errorText(error)}`);
    await recordStartupError(`${appName.toUpperCase()}_INITIALIZATION_ERROR`, error, { fatal: true });
    // Returns false instead of throwing, so that bootstrap() can raise the error that explains
    // itself to the user. The cause is already recorded above.
    return false;
  }
}
