/*
 * Decides whether the progress of a torrent is to be shown over the player. It reads the signals
 * through `value`, so a component or computed signal that calls it follows their changes.
 */
import type { ReadonlySignal } from "@preact/signals";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { TarvixTorrentProgress } from "../../../shared/torrent_status.ts";
import type { VideoController } from "../../engines/video_controller.ts";

export interface TorrentPlayerState {
  readonly torrentProgress: ReadonlySignal<TarvixTorrentProgress | null>;
  readonly dataSource: ReadonlySignal<TarvixDataSource | null>;
  readonly videoController: ReadonlySignal<VideoController | null>;
}

/** What the torrent engine does for a film that hasn't begun; null when there is nothing to tell. */
export function torrentPreparation(state: TorrentPlayerState): TarvixTorrentProgress | null {
  const torrent = state.torrentProgress.value;
  if (!torrent || torrent.state === "stopped") return null;
  if (!state.dataSource.value?.torrentConfiguration.showProgress) return null;
  const value = state.videoController.value?.value.value;
  // An error takes precedence over the progress.
  if (value?.errorDescription) return null;
  // One sign is enough: a known duration, playing, or a position past 0.
  const hasStarted = value && (value.duration !== null || value.isPlaying || value.position > 0);
  // A started film hides the progress only in these states; in another one, such as a renewed
  // preparation, it shows again.
  const mayHaveStarted = ["ready", "preparingEngineSwitch", "engineSwitchReady"].includes(torrent.state);
  return hasStarted && mayHaveStarted ? null : torrent;
}
