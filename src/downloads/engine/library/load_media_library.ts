/*
 * Builds the library from web downloads, torrents and the device's media. Permission and the two
 * restores are awaited together; only then are records and tasks read and, if allowed, the device
 * asked. The device comes last in the merge, so a file that the application downloaded keeps its
 * link to the download.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import { findOrNull } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { LibraryItem } from "./library_item.ts";
import { deviceLibraryItem, mergeLibraryItems, torrentFileItems, webDownloadItems } from "./library_items.ts";

export interface MediaLibraryResult {
  readonly items: readonly LibraryItem[];
  /** Whether the media of the device are among them. */
  readonly permissionGranted: boolean;
  /** Only the platform's own settings can change it. */
  readonly permissionPermanentlyDenied: boolean;
}

/** Everything that plays without a network. `requestPermission`: the user is asked for the media of the device. */
export async function loadMediaLibrary({ requestPermission = false } = {}): Promise<MediaLibraryResult> {
  // Either service may be absent; its part of the list is then empty.
  const web = findOrNull("mediaDownloads");
  const torrents = findOrNull("torrentDownloads");
  // Records and tasks read before their restore has ended could be incomplete. A restore that
  // fails makes the whole call fail.
  const [permission] = await Promise.all([
    requestPermission ? platform().permissions.request("deviceMedia") : platform().permissions.query("deviceMedia"),
    web?.restoreDownloads(),
    torrents?.restoreTorrentTasks(),
  ]);
  // Limited access counts as granted, so the device is still asked.
  const permissionGranted = permission === "granted" || permission === "limited";
  const ofDevice = permissionGranted ? await deviceItems() : [];
  return {
    items: mergeLibraryItems([
      ...webDownloadItems(web?.recordsNewestFirst() ?? []),
      ...torrentFileItems(torrents?.tasks.peek() ?? []),
      ...ofDevice,
    ]),
    permissionGranted,
    permissionPermanentlyDenied: permission === "permanentlyDenied",
  };
}

async function deviceItems(): Promise<readonly LibraryItem[]> {
  try {
    // Awaited inside the try, so that a failing query costs only the device's media and not the
    // whole library.
    return (await platform().channel(channelNames.player).invoke("queryMediaLibrary")).map(deviceLibraryItem);
  } catch (error) {
    log(`No se pudo consultar la biblioteca multimedia: ${errorText(error)}`);
    return [];
  }
}
