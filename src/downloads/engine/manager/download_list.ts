import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import { parseJson } from "../../../shared/json/ordered_json.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { recordFromJson, recordToJson } from "../records/record_json.ts";
import { updateWebDownloadService } from "./download_notice.ts";

const storageKey = "lumora.web_media_downloads.v1";
const saveDelayMs = 750;
const longestUnsavedMs = 2000;
const noticeDelayMs = 600;

export type RecordChange = Partial<Omit<MediaDownloadRecord, "id">>;

/** All downloads, as they are shown, stored and told to the platform's notice. */
export class DownloadList {
  readonly #records = signal<readonly MediaDownloadRecord[]>([]);
  #saveTimer: ReturnType<typeof setTimeout> | undefined;
  #noticeTimer: ReturnType<typeof setTimeout> | undefined;
  #firstUnsaved: number | null = null;
  #saving: Promise<void> = Promise.resolve();

  readonly records: ReadonlySignal<readonly MediaDownloadRecord[]> = this.#records;

  find(id: string): MediaDownloadRecord | null {
    return this.#records.peek().find((record) => record.id === id) ?? null;
  }

  /** Answers whether every stored record could be read; one that can't costs the others nothing. */
  async restore(): Promise<boolean> {
    let isComplete = true;
    const attempt = <T>(read: () => T): T[] => {
      try {
        return [read()];
      } catch (error) {
        log(`No se pudieron restaurar las descargas web: ${errorText(error)}`);
        isComplete = false;
        return [];
      }
    };
    const text = await platform().preferences.getString(storageKey);
    const [stored] = text ? attempt(() => parseJson(text)) : [];
    if (Array.isArray(stored)) {
      this.#records.value = stored.flatMap((value) => attempt(() => recordFromJson(value)));
    } else if (stored !== undefined) isComplete = false;
    this.#notify();
    return isComplete;
  }

  add(record: MediaDownloadRecord): Promise<void> {
    this.#records.value = [...this.#records.peek(), record];
    return this.commitChange(true);
  }

  remove(ids: readonly string[]): Promise<void> {
    this.#records.value = this.#records.peek().filter(({ id }) => !ids.includes(id));
    return this.commitChange(true);
  }

  /** One that was removed meanwhile never comes back; null tells so. */
  replaceRecord(id: string, change: RecordChange, saveNow = false): MediaDownloadRecord | null {
    const record = this.find(id);
    if (!record) return null;
    const changed = { ...record, ...change };
    this.#records.value = this.#records.peek().map((other) => (other === record ? changed : other));
    void this.commitChange(saveNow);
    return changed;
  }

  /** Ends when the list is stored, or at once when that is to come later. */
  async commitChange(saveNow: boolean): Promise<void> {
    if (saveNow) {
      this.dispose();
      this.#notify();
      await this.#save();
      return;
    }
    // While something is downloaded there is always a next change: it must not put these off for ever
    this.#noticeTimer ??= setTimeout(() => this.#notify(), noticeDelayMs);
    this.#firstUnsaved ??= performance.now();
    clearTimeout(this.#saveTimer);
    const waited = performance.now() - this.#firstUnsaved;
    this.#saveTimer = setTimeout(
      () => void this.#save(),
      Math.min(saveDelayMs, Math.max(0, longestUnsavedMs - waited)),
    );
  }

  dispose(): void {
    clearTimeout(this.#noticeTimer);
    this.#noticeTimer = undefined;
    clearTimeout(this.#saveTimer);
  }

  #notify(): void {
    this.#noticeTimer = undefined;
    void updateWebDownloadService(this.#records.peek());
  }

  /** One after the other: the last one must win. */
  #save(): Promise<void> {
    this.#firstUnsaved = null;
    this.#saving = this.#saving.then(async () => {
      const text = JSON.stringify(this.#records.peek().map(recordToJson));
      await platform()
        .preferences.setString(storageKey, text)
        .catch((error) => log(`The list of downloads could not be saved: ${errorText(error)}`));
    });
    return this.#saving;
  }
}
