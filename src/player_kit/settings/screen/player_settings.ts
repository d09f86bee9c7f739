/*
 * Holds an editable draft of the global configuration in two signals: one for the switches and
 * other values, one for the raw text of the number fields. Loading fills both, edits touch one of
 * them, and saving parses the texts over the configuration and takes the download folder from the
 * storage object. The torrent cache is pruned to its limit after a load and after a save.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { findOrNull } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import { pickDownloadDirectory, publicDownloadDirectory } from "../download_directory.ts";
import {
  chosenDownloadDirectory,
  defaultGlobalConfiguration,
  type TarvixGlobalConfiguration,
} from "../global_configuration.ts";
import {
  currentGlobalConfiguration,
  loadGlobalConfiguration,
  resetGlobalConfiguration,
  saveGlobalConfiguration,
} from "../global_settings.ts";
import { StoredData } from "../storage/stored_data.ts";
import { type SettingsTexts, settingsTexts, withSettingsTexts } from "./settings_texts.ts";

/** A copy of the players' settings that is worked on until it is saved, and what the players have stored. */
export class PlayerSettings {
  readonly #configuration = signal<TarvixGlobalConfiguration>(currentGlobalConfiguration());
  readonly #texts = signal<SettingsTexts>(settingsTexts(currentGlobalConfiguration()));
  readonly #isLoading = signal(true);

  readonly storage = new StoredData();
  /** With the switches as they are now; the fields have their `texts`. */
  readonly configuration: ReadonlySignal<TarvixGlobalConfiguration> = this.#configuration;
  readonly texts: ReadonlySignal<SettingsTexts> = this.#texts;
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;

  /** A step that fails is passed over. */
  async load(): Promise<void> {
    const configuration = await loadGlobalConfiguration();
    // The dialog shows a progress ring until `isLoading` turns false, so replacing the texts here
    // doesn't overwrite typing.
    this.#use(configuration);
    await pruneTorrents(configuration);
    await this.storage.useFolder(configuration.downloadDirectory ?? (await usualFolder()));
    this.#isLoading.value = false;
  }

  /**
   * The merge is shallow: a nested object such as `torrent` must be passed whole, or its other
   * members are lost.
   */
  change(change: Partial<TarvixGlobalConfiguration>): void {
    this.#configuration.value = { ...this.#configuration.peek(), ...change };
  }

  /**
   * Merges one level deeper than `change`, so a single field can be passed. The text is kept as
   * typed, since parsing waits for `save`.
   */
  type<P extends keyof SettingsTexts>(part: P, change: Partial<SettingsTexts[P]>): void {
    const texts = this.#texts.peek();
    this.#texts.value = { ...texts, [part]: { ...texts[part], ...change } };
  }

  async chooseFolder(): Promise<void> {
    const folder = await pickDownloadDirectory(this.storage.folder.peek());
    // Null leaves the folder as it is. A choice reaches the stored configuration through `save`,
    // which reads `storage.folder`.
    if (folder !== null) await this.storage.useFolder(folder);
  }

  async save(): Promise<void> {
    const configuration = {
      ...withSettingsTexts(this.#configuration.peek(), this.#texts.peek()),
      downloadDirectory: chosenDownloadDirectory(this.storage.folder.peek()),
    };
    // A failure here reaches the caller and skips the pruning, so the cache isn't cut to a limit
    // that wasn't stored.
    await saveGlobalConfiguration(configuration);
    await pruneTorrents(configuration);
  }

  /** Takes effect at once. */
  async restoreDefaults(): Promise<void> {
    await resetGlobalConfiguration();
    this.#use(defaultGlobalConfiguration);
    await this.storage.useFolder(await usualFolder());
  }

  #use(configuration: TarvixGlobalConfiguration): void {
    this.#configuration.value = configuration;
    this.#texts.value = settingsTexts(configuration);
  }
}

async function pruneTorrents({ torrent }: TarvixGlobalConfiguration): Promise<void> {
  try {
    // Without a registered torrent storage nothing happens. A failure is logged, so it can't make
    // a finished save look failed.
    await findOrNull("torrentStorage")?.pruneTorrentCacheToLimit(torrent.maxTotalCache);
  } catch (error) {
    log(`Unable to prune the torrent cache: ${errorText(error)}`);
  }
}

/** Null where the platform has none. */
async function usualFolder(): Promise<string | null> {
  try {
    return await publicDownloadDirectory();
  } catch (error) {
    log(`Unable to find the folder for downloads: ${errorText(error)}`);
    return null;
  }
}
