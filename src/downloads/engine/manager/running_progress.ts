import { find } from "../../../services/registry.ts";
import { type JsonObject, parseJson } from "../../../shared/json/ordered_json.ts";
import { objectOrEmpty } from "../../../shared/json/value_or_default.ts";
import { errorText, log } from "../../../shared/log.ts";
import { isRunningDownload, type MediaDownloadRecord } from "../records/media_download_record.ts";

const storageKey = "lumora.web_media_downloads.progress.v1";

/**
 * How far the running downloads have come since their list was stored. The list is long, and preferences are all written
 * together: this is a few numbers in a store that writes only them.
 */
export class RunningProgress {
  #isStored = false;

  /** By the ids of the downloads. */
  async read(): Promise<JsonObject> {
    const text = await find("persistentBox").get(storageKey);
    this.#isStored = text !== null;
    try {
      return typeof text === "string" ? objectOrEmpty(parseJson(text)) : {};
    } catch (error) {
      log(`The progress of the downloads could not be read: ${errorText(error)}`);
      return {};
    }
  }

  async save(records: readonly MediaDownloadRecord[]): Promise<void> {
    const running = records.filter(isRunningDownload).map((record) => {
      const { id, downloadedBytes, totalBytes, completedResources, totalResources } = record;
      return [id, { downloadedBytes, totalBytes, completedResources, totalResources }];
    });
    this.#isStored = true;
    await find("persistentBox").set(storageKey, JSON.stringify(Object.fromEntries(running)));
  }

  /** Once the list holds it. */
  async forget(): Promise<void> {
    if (this.#isStored) this.#isStored = !(await find("persistentBox").set(storageKey, null));
  }
}
