/*
 * Holds the download tasks in one signal and is the single place that replaces them. Each change
 * puts a new list into the signal, then asks for an update of the notice and for a save, at once
 * or after a delay. `restore` replaces the whole list, so it has to come before tasks are added.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import { DelayedWork } from "../../../shared/delayed_work.ts";
import { errorText, log } from "../../../shared/log.ts";
import { updateTorrentDownloadNotice } from "./download_notice.ts";
import { storedTasksText, tasksFromStoredText } from "./stored_tasks.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

const preferenceKey = "tarvix.torrent_download_tasks.v1";
const saveDelay = { quietMs: 750, longestMs: 5000 };
const noticeDelay = { quietMs: 600, longestMs: 1000 };

/**
 * What stays fixed once a task exists is left out, so the folder and the identity can't change
 * under a running download. `updatedAt` is missing because `change` sets it itself.
 */
type TaskChanges = Partial<
  Omit<
    TorrentDownloadTask,
    | "id"
    | "source"
    | "identityKey"
    | "storageKey"
    | "createdAt"
    | "updatedAt"
    | "selectedFileIndexes"
    | "sequentialDownload"
  >
>;

/** The torrent downloads, the newest first, as they are shown, stored and told to the platform. */
export class TaskList {
  readonly #tasks = signal<readonly TorrentDownloadTask[]>([]);
  readonly #saving = new DelayedWork(() => this.#save(), saveDelay);
  readonly #notice = new DelayedWork(() => updateTorrentDownloadNotice(this.#tasks.peek()), noticeDelay);
  /** Saves must not overtake each other. */
  #saved: Promise<void> = Promise.resolve();

  get tasks(): ReadonlySignal<readonly TorrentDownloadTask[]> {
    return this.#tasks;
  }

  find(id: string): TorrentDownloadTask | null {
    // `peek` reads without subscribing, so a caller inside an effect isn't run again by each
    // change.
    return this.#tasks.peek().find((task) => task.id === id) ?? null;
  }

  async restore(resumes: boolean): Promise<void> {
    try {
      const text = await platform().preferences.getString(preferenceKey);
      // Set without `#tell`: what was just read needn't be written back. On a failure the list
      // stays as it was.
      if (text) this.#tasks.value = tasksFromStoredText(text, resumes);
    } catch (error) {
      log(`Unable to restore torrent download tasks: ${errorText(error)}`);
    }
    this.#notice.now();
  }

  /** Does nothing for a task that is gone. "soon" is for what changes many times a second. */
  change(id: string, changes: TaskChanges, when: "now" | "soon" = "now"): void {
    if (!this.find(id)) return;
    const tasks = this.#tasks.peek();
    // The task and the list are copied, not altered, since a signal tells its readers only of a
    // new value.
    this.#tasks.value = tasks.map((task) => (task.id === id ? { ...task, ...changes, updatedAt: Date.now() } : task));
    this.#tell(when);
  }

  add(task: TorrentDownloadTask): void {
    this.#tasks.value = [task, ...this.#tasks.peek()];
    this.#tell("now");
  }

  remove(id: string): void {
    this.#tasks.value = this.#tasks.peek().filter((task) => task.id !== id);
    this.#tell("now");
  }

  clear(kept: ReadonlySet<string>): void {
    this.#tasks.value = this.#tasks.peek().filter(({ id }) => kept.has(id));
    this.#tell("now");
  }

  #tell(when: "now" | "soon"): void {
    this.#notice[when]();
    this.#saving[when]();
  }

  #save(): void {
    // The text is made before waiting for earlier saves, so each save holds the list as it stood
    // when it was asked for.
    const text = storedTasksText(this.#tasks.peek());
    this.#saved = this.#saved
      .then(() => platform().preferences.setString(preferenceKey, text))
      .catch((error) => log(`Unable to save torrent download tasks: ${errorText(error)}`));
  }
}
