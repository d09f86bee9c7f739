/*
 * Gathers the outside calls that an update needs: the device's data, the signed announcement, the
 * download and the installation. Announcement, installation and settings turn their errors into a
 * log line and a plain result, so callers need no catch for them. A download does reject, and its
 * caller has to handle that.
 */
import { askCore } from "../../core_bridge/index.ts";
import { channelNames, platform } from "../../platform/index.ts";
import type { AppUpdateApk } from "../../shared/app_update.ts";
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { readDeviceInfo } from "./device_info.ts";
import { downloadPackage } from "./download_package.ts";

type AppInstallResult = "started" | "needsPermission" | "hashMismatch" | "failed";

/** What the platform and the announcement service know of versions. */
export class AppUpdater {
  /**
   * Created together with the instance, so the platform must be set before an `AppUpdater` is
   * constructed. All its downloads share this client.
   */
  readonly #client = platform().createHttpClient();

  readonly readDeviceInfo = readDeviceInfo;

  /** What was announced and is signed; else null. */
  async fetchSignedEntry(channel: string): Promise<JsonObject | null> {
    // A refusal, a timeout, broken JSON and a value that is no object all end as null; only some
    // of them leave a log line.
    try {
      const answer = await askCore("AppUpdateMetaReq", { channel }, "AppUpdateMetaRes", { timeoutMs: 15_000 });
      if (!answer.ok) {
        log(`AppUpdate: no signed entry (${answer.error})`);
        return null;
      }
      const entry: unknown = JSON.parse(answer.entryJson);
      return isJsonObject(entry) ? entry : null;
    } catch (error) {
      log(`AppUpdate: signed entry unavailable (${errorText(error)})`);
      return null;
    }
  }

  /** Answers the path of the package. */
  downloadUpdateApk(
    apk: AppUpdateApk,
    versionCode: number,
    signal: AbortSignal,
    onProgress: (received: number, total: number) => void,
  ): Promise<string> {
    return downloadPackage({ client: this.#client, apk, versionCode, signal, onProgress });
  }

  async installUpdateApk(path: string, sha256: string | null): Promise<AppInstallResult> {
    try {
      // The digest is handed on, not compared here; `hashMismatch` is one of the answers. The
      // `await` is needed, since a rejection would otherwise pass by the catch.
      return await platform().channel(channelNames.appUpdate).invoke("install", { path, sha256 });
    } catch (error) {
      log(`AppUpdate: install failed (${errorText(error)})`);
      return "failed";
    }
  }

  async openInstallSettings(): Promise<void> {
    try {
      await platform().channel(channelNames.appUpdate).invoke("openInstallSettings");
    } catch (error) {
      log(`AppUpdate: settings unavailable (${errorText(error)})`);
    }
  }
}
