import { channelNames, platform } from "../../../platform/index.ts";
import { forgetMediaMemory } from "../../../player_kit/memory/media_identities.ts";
import { isSafStoragePath } from "../../../player_kit/settings/download_directory.ts";
import { errorText, log } from "../../../shared/log.ts";
import { isManagedDownloadFolder } from "../../../shared/managed_folders.ts";
import { deviceMediaId, libraryAliasIds } from "../../../shared/media_identities.ts";
import { webDownloadAliasIds, webDownloadMediaId } from "../library/media_ids.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";

/** The folder in which a download leaves its film and subtitles for the user. */
type SavedFolder = Pick<MediaDownloadRecord, "id" | "downloadDirectory" | "folderName">;

/** A folder that the application didn't name itself stays. Never fails. */
export async function deleteSavedFolder({ id, downloadDirectory, folderName }: SavedFolder): Promise<void> {
  try {
    if (!isManagedDownloadFolder(folderName) || !folderName.startsWith("media_"))
      throw new Error("not a managed folder");
    if (isSafStoragePath(downloadDirectory)) {
      await platform()
        .channel(channelNames.player)
        .invoke("deleteSafTorrentDownload", { directory: downloadDirectory, folderName });
    } else await platform().files.remove(`${downloadDirectory}/${folderName}`);
  } catch (error) {
    log(`[MediaDownload][${id}] no se pudo borrar ${folderName}: ${errorText(error)}`);
  }
}

/** Where the film stopped, and which tracks were chosen. */
export async function forgetPlayback({ id, outputUri }: MediaDownloadRecord): Promise<void> {
  const uri = outputUri?.trim();
  const byPlace = uri ? [deviceMediaId(uri), ...libraryAliasIds(uri)] : [];
  await forgetMediaMemory([webDownloadMediaId(id), ...webDownloadAliasIds(id), ...byPlace]);
}
