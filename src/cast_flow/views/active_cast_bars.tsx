/*
 * Stacks the status of a torrent, a cast in preparation and a download in preparation above the
 * mini bar of the running cast. Each status shows while its signal on the session controller holds
 * a value.
 */
import { CastMiniBar } from "../../cast/views/cast_mini_bar.tsx";
import { find } from "../../services/registry.ts";
import { useKeepClear } from "../../ui_kit/index.ts";
import { showCastControls } from "./cast_control_sheet.tsx";
import { CastPreparationOverlay } from "./cast_preparation_overlay.tsx";
import { TorrentCastPanel } from "./torrent_cast_panel.tsx";
import "./active_cast_bars.css";

export function ActiveCastBars({ isFloating }: { readonly isFloating: boolean }) {
  const session = find("castSessionController");
  const torrent = session.torrentStatus.value;
  const cast = session.castPreparation.value;
  const download = session.downloadPreparation.value;
  // The download gets no `onCancel`, so its overlay has no cancel button. `|| undefined` leaves
  // the attribute out when the bars don't float.
  return (
    <aside ref={useKeepClear()} class="cast-bars" data-floating={isFloating || undefined}>
      {torrent && <TorrentCastPanel status={torrent} />}
      {cast && <CastPreparationOverlay status={cast} onCancel={() => session.cancelCastPreparation()} />}
      {download && <CastPreparationOverlay status={download} />}
      <CastMiniBar controller={find("universalCastController")} onOpen={showCastControls} />
    </aside>
  );
}
