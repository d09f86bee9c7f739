/*
 * Lists the trackers named in the task's source link, or an explanation when it names none.
 */
import { EmptyState, pick, TrackerIcon } from "../../../ui_kit/index.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

export function TrackersTab({ task }: { readonly task: TorrentDownloadTask }) {
  // Each "tr" parameter gives one row, so "magnet:?tr=a&tr=b" gives two. A source that is no URL
  // parses to null and ends as an empty list.
  const trackers = URL.parse(task.source)?.searchParams.getAll("tr") ?? [];
  if (trackers.length === 0) {
    const text = pick(
      "Este motor todavía no expone la lista de trackers del archivo .torrent. La descarga usa también DHT y PEX.",
      "The engine does not expose tracker rows for .torrent files yet. DHT and PEX are still used.",
    );
    return <EmptyState icon={TrackerIcon} title="Trackers" text={text} />;
  }
  return (
    <div class="task-details__page">
      <ul class="task-trackers">
        {trackers.map((tracker, place) => (
          <li key={place}>
            <TrackerIcon size={20} aria-hidden="true" />
            <span>{tracker}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
