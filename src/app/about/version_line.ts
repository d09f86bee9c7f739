/*
 * Builds the text that names the application's version and build, in the language that pick
 * chooses.
 */
import { pick } from "../../ui_kit/index.ts";
import type { AppVersionInfo } from "../update/app_version.ts";

/** Empty while the version is unknown. */
export function versionLine(version: AppVersionInfo | null): string {
  if (!version) return "";
  return pick(
    `Versión ${version.versionName} (compilación ${version.build})`,
    `Version ${version.versionName} (build ${version.build})`,
  );
}
