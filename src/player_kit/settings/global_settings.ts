/*
 * Holds the current configuration in a signal and keeps it in the preferences as JSON. The first
 * load reads the stored text, and later ones answer from the signal. Saving and resetting change
 * the signal first and the storage after it. Whether something is stored decides if the sizes for
 * TVs may replace the torrent options, so these can be applied before or after loading. The
 * functions at the end work on one shared instance.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import { isJsonObject, jsonText, parseJson } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { pruneStoredSelections } from "../memory/stored_records.ts";
import { defaultTorrentOptions, type TarvixTorrentConfiguration } from "../sources/torrent_options.ts";
import {
  defaultGlobalConfiguration,
  globalConfigurationFromJson,
  globalConfigurationToJson,
  type TarvixGlobalConfiguration,
} from "./global_configuration.ts";

const storageKey = "tarvix.global_configuration.v1";

/** What a TV, with little space, uses in place of the usual sizes. */
const appTorrentOptions: TarvixTorrentConfiguration = {
  ...defaultTorrentOptions,
  maxCache: 201_326_592,
  maxTotalCache: 536_870_912,
  minFreeSpace: 536_870_912,
  lookAhead: 134_217_728,
  persistentCache: false,
  clearCacheOnStop: true,
};

/** The settings that all players share. */
export class TarvixGlobalSettings {
  readonly #configuration = signal(defaultGlobalConfiguration);
  #isStored = false;
  /**
   * While undefined, globalConfigurationFromJson uses its own default for a missing "torrent".
   */
  #appTorrentDefaults: TarvixTorrentConfiguration | undefined;
  #firstLoad: Promise<void> | null = null;

  get configuration(): ReadonlySignal<TarvixGlobalConfiguration> {
    return this.#configuration;
  }

  /** A stored configuration was read, or one was saved. */
  get restoredFromStorage(): boolean {
    return this.#isStored;
  }

  /** Reads what is stored at the first call. */
  async load(): Promise<TarvixGlobalConfiguration> {
    // Keeping the promise, not the result, lets callers that come during the first read wait for
    // the same one.
    this.#firstLoad ??= this.restore();
    await this.#firstLoad;
    return this.#configuration.value;
  }

  /** What can't be read is logged, and changes nothing. */
  async restore(): Promise<void> {
    // Isn't awaited: the settings don't wait for it, and its failure doesn't affect them.
    pruneStoredSelections().catch((error) => log(`Unable to prune what the player remembers: ${errorText(error)}`));
    try {
      const text = await platform().preferences.getString(storageKey);
      const json = text ? parseJson(text) : null;
      // Missing or empty text ends here too, with the flag and the configuration untouched.
      if (!isJsonObject(json)) return;
      this.#isStored = true;
      this.#configuration.value = globalConfigurationFromJson(json, this.#appTorrentDefaults);
    } catch (error) {
      log(`Unable to restore Tarvix global settings: ${error}`);
    }
  }

  async save(configuration: TarvixGlobalConfiguration): Promise<void> {
    this.#isStored = true;
    // Readers see the new values at once; the returned promise ends when they are written, and
    // rejects if that fails.
    this.#configuration.value = configuration;
    await platform().preferences.setString(storageKey, jsonText(globalConfigurationToJson(configuration)));
  }

  async reset(): Promise<void> {
    this.#isStored = false;
    // On a TV, the defaults to go back to are the TV's.
    const torrent = this.#appTorrentDefaults ?? defaultGlobalConfiguration.torrent;
    this.#configuration.value = { ...defaultGlobalConfiguration, torrent };
    await platform().preferences.remove(storageKey);
  }

  /** Called at the start of the application on a TV. What the user chose stays. */
  applyAppTorrentDefaults(): void {
    // Remembered even when something is stored, for a later restore or reset.
    this.#appTorrentDefaults = appTorrentOptions;
    if (!this.#isStored) this.#configuration.value = { ...this.#configuration.value, torrent: appTorrentOptions };
  }
}

export const globalSettings = new TarvixGlobalSettings();

export const currentGlobalConfiguration = () => globalSettings.configuration.value;
export const loadGlobalConfiguration = () => globalSettings.load();
export const saveGlobalConfiguration = (configuration: TarvixGlobalConfiguration) => globalSettings.save(configuration);
export const resetGlobalConfiguration = () => globalSettings.reset();
export const applyAppTorrentDefaults = () => globalSettings.applyAppTorrentDefaults();
