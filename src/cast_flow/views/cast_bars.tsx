import { useComputed } from "@preact/signals";
import { CastMiniBar } from "../../cast/views/cast_mini_bar.tsx";
import { find, findOrNull } from "../../services/registry.ts";
import { useKeepClear } from "../../ui_kit/index.ts";
import { showCastControls } from "./cast_control_sheet.tsx";
import { CastPreparationOverlay } from "./cast_preparation_overlay.tsx";
import { TorrentCastPanel } from "./torrent_cast_panel.tsx";
import "./cast_bars.css";

/** Height of the bars in that place; 0 when they stand in the other one, or there are none. */
export function useCastBarsHeight({ onMainLayout }: CastBarsProps): number {
  return useComputed(() => {
    const session = findOrNull("castSessionController");
    const [path] = find("navigator").currentRoute.value.split("?");
    return session && (path === "/mainlayout") === onMainLayout ? session.castBarsBottomInset() : 0;
  }).value;
}

interface CastBarsProps {
  /** The main layout places them above its own bar; elsewhere they end the screen. */
  readonly onMainLayout: boolean;
}

/** What is on its way to the receiver, and what plays there. */
export function CastBars({ onMainLayout }: CastBarsProps) {
  return useCastBarsHeight({ onMainLayout }) > 0 ? <Bars isFloating={onMainLayout} /> : null;
}

function Bars({ isFloating }: { readonly isFloating: boolean }) {
  const session = find("castSessionController");
  const torrent = session.torrentStatus.value;
  const cast = session.castPreparation.value;
  const download = session.downloadPreparation.value;
  return (
    <aside ref={useKeepClear()} class="cast-bars" data-floating={isFloating || undefined}>
      {torrent && <TorrentCastPanel status={torrent} />}
      {cast && <CastPreparationOverlay status={cast} onCancel={() => session.cancelCastPreparation()} />}
      {download && <CastPreparationOverlay status={download} />}
      <CastMiniBar controller={find("universalCastController")} onOpen={showCastControls} />
    </aside>
  );
}
