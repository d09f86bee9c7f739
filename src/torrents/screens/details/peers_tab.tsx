/*
 * Shows three peer counts taken straight from the task, above a note on what they leave out. It
 * keeps no state, so the numbers are as fresh as the task it is given.
 */
import { CloudIcon, DownloadDoneIcon, PeopleIcon, pick } from "../../../ui_kit/index.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

export function PeersTab({ task }: { readonly task: TorrentDownloadTask }) {
  // The third count is a field of its own, not the sum of the two above it. Labels serve as keys
  // and must differ.
  const counts = [
    { icon: CloudIcon, label: "Seeders", count: task.connectedSeeders },
    { icon: DownloadDoneIcon, label: "Leechers", count: task.connectedLeechers },
    { icon: PeopleIcon, label: pick("Pares conocidos", "Known peers"), count: task.knownPeers },
  ];
  return (
    <div class="task-details__page">
      <dl class="task-peers">
        {counts.map(({ icon: IconView, label, count }) => (
          <div key={label}>
            <IconView size={22} aria-hidden="true" />
            <dt>{label}</dt>
            <dd>{count}</dd>
          </div>
        ))}
      </dl>
      <p class="task-details__note">
        {pick(
          "Los contadores son datos reales del motor. Las direcciones IP individuales no se muestran porque todavía no forman parte de la telemetría pública.",
          "Counts are live engine data. Individual peer IPs are not yet part of the public telemetry.",
        )}
      </p>
    </div>
  );
}
