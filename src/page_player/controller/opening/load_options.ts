/*
 * Gathers from a source the options that files and network addresses have in common, so that both
 * ways of loading start from the same values.
 */
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { FileSourceOptions } from "../../engines/engine_source.ts";

/** What holds for a source wherever its data comes from. */
export function loadOptions(source: TarvixDataSource, position: number | null): FileSourceOptions {
  // A start of 0 or less becomes null, like a missing one; 1500 stays 1500.
  const { showNotification, title, imageUrl, activityName } = source.notificationConfiguration;
  return {
    headers: source.headers ?? new Map(),
    formatHint: source.videoFormat,
    showNotification,
    title,
    imageUrl,
    activityName,
    volumeBoost: source.volumeBoost,
    initialPosition: position && position > 0 ? position : null,
  };
}
