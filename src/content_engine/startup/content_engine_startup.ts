import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { type AppUpdateDecision, noAppUpdate } from "../../shared/app_update.ts";
import type { CatalogueSite } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";
import { noteEngineFault } from "../requests/engine_fault.ts";
import { requestEngineDataWithin } from "../requests/engine_request.ts";
import { loadEnabledSites, readEnabledSites } from "./enabled_sites.ts";
import {
  type EngineBundleConfig,
  publishEngineConfiguration,
  readEngineConfiguration,
} from "./engine_configuration.ts";
import { updateLoadingStatus } from "./loading_status.ts";
import { awaitBootScript, initJsEngine, rejectBootScript } from "./script_boot.ts";

declare module "../../services/registry.ts" {
  interface Services {
    contentEngineStartup: ContentEngineStartup;
  }
}

/** A start that takes longer says what it waits for. */
const wordlessMs = 3_000;
const retryWaitMs = 10_000;
const maxNetworkWaits = 3;
const maxFailedStarts = 4;

/** A running script with what it says about itself. */
interface StartedEngine {
  readonly configuration: EngineBundleConfig;
  readonly sites: readonly CatalogueSite[];
}

/** What the start needs of the application around it. */
export interface StartupSurroundings {
  /** The route that ends the start. */
  openStartRoute(route: string): void;
  /** Null: no engine script runs in this version. */
  decideAppUpdate(configuration: EngineBundleConfig | null): Promise<AppUpdateDecision>;
  /** Shows the update in place of every page; `onPostpone` goes on without it and is null for one that is forced. */
  showAppUpdate(decision: AppUpdateDecision, onPostpone: (() => void) | null): void;
}

/** Brings the content engine up, and leads from the splash page to the first screen. */
export class ContentEngineStartup {
  readonly #application: StartupSurroundings;
  #updateDecision: AppUpdateDecision = noAppUpdate;
  #stopFollowing: (() => void) | null = null;
  #wake: (() => void) | null = null;
  #wakeAsked = false;
  #reload: Promise<boolean> | null = null;

  constructor(application: StartupSurroundings) {
    this.#application = application;
  }

  /** Of the last check. */
  get updateDecision(): AppUpdateDecision {
    return this.#updateDecision;
  }

  /** Fails when the engine can't be started; the user may then try again. */
  async runStartup(): Promise<void> {
    updateLoadingStatus({ progress: 5, text: "", retry: false });
    const engine = await this.#startEngine();
    if (!engine) return;
    updateLoadingStatus({ progress: 85 });
    const [endsHere] = await Promise.all([this.runUpdateCheckStep(engine.configuration), this.#publish(engine)]);
    this.#followLanguage();
    if (endsHere) return;
    await find("adsManager")
      .configureAds(engine.configuration.adIdManager)
      .catch((error) => log(`Ads were not configured: ${errorText(error)}`));
    updateLoadingStatus({ progress: 100 });
    const goOn = () => this.#application.openStartRoute(engine.configuration.startRoute);
    if (this.#updateDecision.kind === "optional") this.#application.showAppUpdate(this.#updateDecision, goOn);
    else goOn();
  }

  /** Answers whether the start ends here, at an update that can't be put off. */
  async runUpdateCheckStep(configuration: EngineBundleConfig | null): Promise<boolean> {
    try {
      this.#updateDecision = await this.#application.decideAppUpdate(configuration);
    } catch (error) {
      log(`AppUpdate: check failed (${errorText(error)})`);
      this.#updateDecision = noAppUpdate;
    }
    if (this.#updateDecision.kind !== "forced") return false;
    this.#application.showAppUpdate(this.#updateDecision, null);
    return true;
  }

  /** Ends a wait for the next try at once. */
  wakeStartupRetry(): void {
    this.#wakeAsked = true;
    this.#wake?.();
  }

  /** True when the new engine is active; otherwise the one before goes on. Requests meanwhile share one reload. */
  reloadEngineOnce(): Promise<boolean> {
    this.#reload ??= this.#reloadEngine().finally(() => {
      this.#reload = null;
    });
    return this.#reload;
  }

  async #reloadEngine(): Promise<boolean> {
    const boot = await awaitBootScript();
    if (!boot.ok || !(await initJsEngine("native", true))) return false;
    const engine = await this.#askEngine();
    if (!engine) {
      // The new script runs but can't be used: back to the one before.
      rejectBootScript(boot.scriptId);
      if ((await awaitBootScript()).ok) await initJsEngine("native", true);
      return false;
    }
    await this.#publish(engine);
    await find("adsManager")
      .configureAds(engine.configuration.adIdManager)
      .catch((error) => log(`Ads were not refreshed after engine reload: ${errorText(error)}`));
    return true;
  }

  /** Null when the start ends at an update, as no script runs in this version. */
  async #startEngine(): Promise<StartedEngine | null> {
    const failedStarts = new Map<bigint, number>();
    let networkWaits = 0;
    for (let failed = 0; failed < maxFailedStarts; ) {
      const boot = await this.#bootScript();
      if (!boot.ok) {
        log(`No engine script: ${boot.reason} (${boot.detail})`);
        if (boot.reason === "contract") {
          if (await this.runUpdateCheckStep(null)) return null;
          throw new Error("No engine script supports this version.");
        }
        if (++networkWaits > maxNetworkWaits) throw new Error("The engine script can't be reached.");
        await this.#waitForRetry();
        continue;
      }
      updateLoadingStatus({ progress: 35, text: "" });
      const engine = (await initJsEngine("native", failed > 0)) ? await this.#askEngine() : null;
      if (engine) return engine;
      failed++;
      const times = (failedStarts.get(boot.scriptId) ?? 0) + 1;
      failedStarts.set(boot.scriptId, times);
      if (times >= 2) rejectBootScript(boot.scriptId);
    }
    throw new Error("The engine script does not start.");
  }

  async #bootScript() {
    const waitingText = () =>
      pick("Esperando la respuesta del servidor del catálogo…", "Waiting for the catalogue's server to answer…");
    const timer = setTimeout(() => updateLoadingStatus({ text: waitingText() }), wordlessMs);
    return awaitBootScript().finally(() => clearTimeout(timer));
  }

  /** Null when the running script has no usable configuration. */
  async #askEngine(): Promise<StartedEngine | null> {
    const { isTv } = find("appStateController");
    const language = find("themeService").strings.value.languageCode;
    const constants = { isTv, language, ...(!isTv && { userAgent: platform().device.userAgent }) };
    const answer = await requestEngineDataWithin(30_000, { method: "getEngineBundle", args: { constants } });
    const configuration = readEngineConfiguration(answer);
    if (!configuration) return null;
    try {
      return { configuration, sites: readEnabledSites(configuration.sites) };
    } catch (error) {
      noteEngineFault("The configuration from getEngineBundle can't be used", error);
      return null;
    }
  }

  async #publish(engine: StartedEngine): Promise<void> {
    publishEngineConfiguration(engine.configuration);
    await loadEnabledSites(find("appStateController"), engine.sites);
  }

  /** The engine writes its headings and descriptions in the application's language. */
  #followLanguage(): void {
    this.#stopFollowing?.();
    let language = find("themeService").strings.value.languageCode;
    this.#stopFollowing = find("themeService").strings.subscribe(async (strings) => {
      if (strings.languageCode === language) return;
      language = strings.languageCode;
      const engine = await this.#askEngine();
      if (!engine || language !== strings.languageCode) return;
      await this.#publish(engine);
      find("appStateController").homeReloadRequested.value = true;
    });
  }

  async #waitForRetry(): Promise<void> {
    if (!this.#wakeAsked) {
      const text = pick(
        "No se puede llegar al servidor del catálogo. Se volverá a intentar en unos segundos.",
        "The catalogue's server can't be reached. It will be tried again in a few seconds.",
      );
      updateLoadingStatus({ retry: true, text });
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, retryWaitMs);
        this.#wake = () => {
          clearTimeout(timer);
          resolve();
        };
      });
      this.#wake = null;
      updateLoadingStatus({ retry: false });
    }
    this.#wakeAsked = false;
  }
}
