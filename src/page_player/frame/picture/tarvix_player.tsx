/*
 * Stacks the picture, the subtitles, the controls and the notices of one film, with the controller
 * taken from the context around it. The layers exist as soon as there is a source; the controls
 * wait for an engine's player as well. Two cards cover the start of a torrent: `TorrentStart`
 * fills the time before the first progress report, and `BufferingOverlay` speaks from the
 * torrent's state.
 */
import { useComputed } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import { isTorrent } from "../../../player_kit/sources/data_source.ts";
import { pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { TarvixSubtitlesDrawer } from "../subtitles/subtitles_drawer.tsx";
import { BufferingOverlay } from "./buffering_overlay.tsx";
import { useController } from "./controller_provider.tsx";
import { HardwareNotice } from "./hardware_notice.tsx";
import { StatusCard } from "./status_card.tsx";
import { VideoPicture } from "./video_picture.tsx";
import "./tarvix_player.css";

interface TarvixPlayerProps {
  /** Drawn over the picture and its subtitles, once there is an engine's player. */
  readonly controls?: ComponentChildren;
}

/** A film with all that is drawn over it, where a screen wants it. */
export function TarvixPlayer({ controls }: TarvixPlayerProps) {
  const controller = useController();
  const { dataSource, videoController, overriddenFit, isFullScreen } = controller.state;
  const { configuration } = controller;
  // Runs after mounting and again for another controller, not at each redraw.
  useEffect(() => controller.showView(), [controller]);
  // The picture is keyed by the texture id, so a new engine's player gets a fresh `VideoPicture`,
  // which then remembers the source of that moment as its first.
  return (
    <div class="tarvix-player">
      {dataSource.value && (
        <div class="tarvix-player__layers" data-full-screen={isFullScreen.value || undefined}>
          <VideoPicture
            key={videoController.value?.textureId}
            controller={controller}
            fit={overriddenFit.value ?? configuration.fit}
          />
          <TarvixSubtitlesDrawer controller={controller} />
          {videoController.value && controller.controlsConfiguration.showControls && controls}
          <HardwareNotice controller={controller} />
          <TorrentStart controller={controller} />
          <BufferingOverlay
            state={controller.state}
            gradient={controller.controlsConfiguration.progressGradientColors}
          />
        </div>
      )}
      {configuration.overlay}
    </div>
  );
}

/** Until the torrent engine tells something itself. */
function TorrentStart({ controller }: { readonly controller: TarvixController }) {
  const { state } = controller;
  // Computed as one boolean, so that the many changes of the position don't redraw the card as
  // long as the answer stays the same.
  const isShown = useComputed(() => {
    const source = state.dataSource.value;
    const value = state.videoController.value?.value.value;
    // One sign is enough: the start was announced, the film plays, or it has moved past 0. Without
    // an engine's player the position counts as 0, which isn't under way.
    const isUnderWay = state.initializedPosted.value || value?.isPlaying || (value?.position ?? 0) > 0;
    // A change of engine in the middle of a film also prepares, but isn't the start of a torrent.
    // The first `torrentProgress` ends this card.
    const isStarting = state.isPreparing.value && !state.isSwitchingEngine.value && !state.torrentProgress.value;
    return isStarting && !isUnderWay && source !== null && isTorrent(source);
  });
  if (!isShown.value) return null;
  return (
    <StatusCard
      dims
      title={pick("Preparando torrent", "Preparing torrent")}
      detail={pick(
        "Deteniendo la fuente anterior e iniciando el motor torrent…",
        "Stopping the previous source and starting the torrent engine…",
      )}
    />
  );
}
