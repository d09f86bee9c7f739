import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import { DelayedWork } from "../../../shared/delayed_work.ts";
import { parseJson } from "../../../shared/json/ordered_json.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { recordFromJson, recordToJson } from "../records/record_json.ts";
import { updateWebDownloadService } from "./download_notice.ts";
import { RunningProgress } from "./running_progress.ts";

const storageKey = "lumora.web_media_downloads.v1";
const saveDelay = { quietMs: 750, longestMs: 2000 };
const noticeDelay = { quietMs: 600, longestMs: 600 };

export type RecordChange = Partial<Omit<MediaDownloadRecord, "id">>;

/** All downloads, as they are shown, stored and told to the platform's notice. */
export class DownloadList {
  readonly #records = signal<readonly MediaDownloadRecord[]>([]);
  // While something is downloaded there is always a next change: it must not put these off for ever
  readonly #delayedSave = new DelayedWork(() => this.#save(), saveDelay);
  readonly #delayedProgress = new DelayedWork(() => this.#saveProgress(), saveDelay);
  readonly #delayedNotice = new DelayedWork(() => this.#notify(), noticeDelay);
  readonly #progress = new RunningProgress();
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
      const progress = await this.#progress.read();
      this.#records.value = stored.flatMap((value) => attempt(() => recordFromJson(value, progress)));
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
    const changed = this.#replace(id, change);
    if (changed) void this.commitChange(saveNow);
    return changed;
  }

  /** For what a running download reports all the time: only its sizes are stored. */
  showProgress(id: string, change: RecordChange): void {
    if (!this.#replace(id, change)) return;
    this.#delayedNotice.soon();
    this.#delayedProgress.soon();
  }

  /** Ends when the list is stored, or at once when that is to come later. */
  async commitChange(saveNow: boolean): Promise<void> {
    if (saveNow) {
      this.dispose();
      this.#notify();
      await this.#save();
      return;
    }
    this.#delayedNotice.soon();
    this.#delayedSave.soon();
  }

  dispose(): void {
    this.#delayedNotice.cancel();
    this.#delayedSave.cancel();
    this.#delayedProgress.cancel();
  }

  #replace(id: string, change: RecordChange): MediaDownloadRecord | null {
    const record = this.find(id);
    if (!record) return null;
    const changed = { ...record, ...change };
    this.#records.value = this.#records.peek().map((other) => (other === record ? changed : other));
    return changed;
  }

  #notify(): void {
    void updateWebDownloadService(this.#records.peek());
  }

  #save(): Promise<void> {
    return this.#inTurn(async () => {
      await platform().preferences.setString(storageKey, JSON.stringify(this.#records.peek().map(recordToJson)));
      await this.#progress.forget();
    });
  }

  #saveProgress(): Promise<void> {
    return this.#inTurn(() => this.#progress.save(this.#records.peek()));
  }

  /** One after the other: the last one must win. */
  #inTurn(write: () => Promise<void>): Promise<void> {
    this.#saving = this.#saving
      .then(write)
      .catch((error) => log(`The list of downloads could not be saved: ${errorText(error)}`));
    return this.#saving;
  }
}
