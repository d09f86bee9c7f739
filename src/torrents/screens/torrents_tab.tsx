/*
 * Shows the torrent downloads with the storage figures as their child. TorrentSpace reads the
 * storage status on its own timer and keeps it in a signal, from which the three figures and the
 * warning follow. The line about activity is computed from the signal of tasks instead, so it
 * doesn't wait for the next read.
 */
import { useComputed, useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { formatByteSize } from "../../shared/file_size_text.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick, StorageIcon } from "../../ui_kit/index.ts";
import { availableBytes } from "../engine/tasks/storage_status.ts";
import type { TorrentDownloadTask } from "../engine/tasks/torrent_download_task.ts";
import type { TorrentStorageStatus } from "../engine/tasks/torrent_downloads.ts";
import { canCastFiles } from "./playback/cast_torrent_file.ts";
import { StorageFigures } from "./storage/storage_figures.tsx";
import { TorrentDownloads } from "./torrent_downloads.tsx";

const refreshMs = 2000;
const littleSpace = 2 * 1024 ** 3;

/** The queue of torrents among the other downloads, below the room that there is for them. */
export function TorrentsTab() {
  return (
    <TorrentDownloads showAddButton={false} offersCast={canCastFiles()}>
      <TorrentSpace />
    </TorrentDownloads>
  );
}

function TorrentSpace() {
  const storage = useSignal<TorrentStorageStatus | null>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isShown = true;
    // The next read is timed only once this one has ended, well or badly, so reads never overlap
    // here. After a failure the last known figures stay.
    const refresh = async () => {
      try {
        storage.value = await find("torrentDownloads").torrentStorageStatus();
      } catch (error) {
        log(`Unable to read the space for torrents: ${errorText(error)}`);
      }
      if (isShown) timer = setTimeout(refresh, refreshMs);
    };
    void refresh();
    return () => {
      // Clearing the timer isn't enough: a read still under way would set a new one when it ends,
      // and the reading would go on after the unmount.
      isShown = false;
      clearTimeout(timer);
    };
  }, [storage]);

  const activity = useComputed(() => activityText(find("torrentDownloads").tasks.value));
  const status = storage.value;
  const available = status && availableBytes(status);
  // Null until the first read succeeds, so no warning shows before there is a figure.
  const isLow = available !== null && available < littleSpace;
  const size = (bytes: number | null | undefined) => (typeof bytes === "number" ? formatByteSize(bytes) : "…");
  return (
    <StorageFigures
      icon={StorageIcon}
      title={pick("Espacio para torrents", "Space for torrents")}
      note={activity}
      isLow={isLow}
      warning={
        isLow
          ? pick(
              "Queda poco espacio: libera almacenamiento antes de agregar otro torrent.",
              "Little space left: free up storage before adding another torrent.",
            )
          : null
      }
      figures={[
        [pick("Libre", "Free"), size(status?.freeBytes)],
        [pick("Reservado", "Reserved"), size(status?.reservedBytes)],
        [pick("Disponible", "Available"), size(available)],
      ]}
    />
  );
}

function activityText(tasks: readonly TorrentDownloadTask[]): string {
  // Counts three states only, while the speed below adds up every task: one queued, one
  // downloading and one in another state give 2.
  const active = tasks.filter(({ state }) => /^(queued|resolvingMetadata|downloading)$/.test(state)).length;
  const speed = tasks.reduce((sum, { downloadSpeedBytes }) => sum + downloadSpeedBytes, 0);
  return `${active} ${pick("activas", "active")} · ${formatByteSize(speed)}/s`;
}
