/*
 * Carries one update decision through download and installation and publishes how far it has come
 * as signals. `startUpdate` opens the decision's `url` when there is no `apk`; otherwise it
 * downloads the file and passes it to `#install`. The downloaded file is remembered, so a later
 * start, or a return to the app after "needsPermission", installs without a second download.
 * `dispose` aborts the download and stops following the lifecycle.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import type { AppUpdateDecision } from "../../shared/app_update.ts";
import { errorText, log } from "../../shared/log.ts";
import { openUriExternally } from "../open_externally.ts";
import type { AppUpdater } from "./app_updater.ts";

export type UpdateStatus = "idle" | "downloading" | "needsPermission" | "installed" | "failed" | "corrupt";

/** Brings one update from its announcement to the next start. */
export class UpdateInstallation {
  readonly #decision: AppUpdateDecision;
  readonly #updater: Pick<AppUpdater, "downloadUpdateApk" | "installUpdateApk">;
  readonly #status = signal<UpdateStatus>("idle");
  readonly #progress = signal<number | null>(null);
  readonly #closed = new AbortController();
  readonly #stopFollowing: () => void;
  #file: string | null = null;

  readonly status: ReadonlySignal<UpdateStatus> = this.#status;
  /** 0 to 1; null while unknown. */
  readonly progress: ReadonlySignal<number | null> = this.#progress;

  constructor(decision: AppUpdateDecision, updater: Pick<AppUpdater, "downloadUpdateApk" | "installUpdateApk">) {
    this.#decision = decision;
    this.#updater = updater;
    // Back from where installing is allowed.
    this.#stopFollowing = platform().lifecycle.onChange((state) => {
      if (state === "resumed" && this.#status.value === "needsPermission") void this.#install();
    });
  }

  async startUpdate(): Promise<void> {
    const { apk, url, versionCode } = this.#decision;
    // A second call during the download would start another one for the same file.
    if (this.#status.value === "downloading") return;
    if (!apk) {
      if (url) await openUriExternally(url);
      return;
    }
    if (!this.#file) {
      this.#progress.value = null;
      this.#status.value = "downloading";
      try {
        this.#file = await this.#updater.downloadUpdateApk(apk, versionCode, this.#closed.signal, (received, total) => {
          // A total below 1 means the size is unknown. 25 of 100 bytes gives 0.25.
          this.#progress.value = total < 1 ? null : received / total;
        });
      } catch (error) {
        // After `dispose` the rejection is expected, so it is neither logged nor shown as
        // "failed".
        if (this.#closed.signal.aborted) return;
        log(`AppUpdate: download failed (${errorText(error)})`);
        this.#status.value = "failed";
        return;
      }
    }
    await this.#install();
  }

  /** Ends a download that is under way. */
  dispose(): void {
    this.#closed.abort();
    this.#stopFollowing();
  }

  async #install(): Promise<void> {
    // The download may finish just as `dispose` is called; nothing is installed then.
    if (!this.#file || this.#closed.signal.aborted) return;
    const result = await this.#updater.installUpdateApk(this.#file, this.#decision.apk?.sha256 ?? null);
    // Forgetting the mismatched file makes the next `startUpdate` download again instead of
    // failing on the same bytes.
    if (result === "hashMismatch") this.#file = null;
    this.#status.value = statusAfter[result];
  }
}

const statusAfter = {
  started: "installed",
  needsPermission: "needsPermission",
  hashMismatch: "corrupt",
  failed: "failed",
} as const;
