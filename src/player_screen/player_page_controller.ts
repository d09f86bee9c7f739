import type { ReadonlySignal } from "@preact/signals";
import type { TarvixController } from "../player/controller/tarvix_controller.ts";
import type { ItemBox } from "../shared/messages/index.ts";
import type { EpisodeSteps } from "./episodes/neighbour_episodes.ts";
import type { SeriesEpisodes } from "./episodes/series_episodes.ts";
import type { PlaybackPhase } from "./playback/playback_status.ts";

/**
 * Plays a title: one way after the other until one plays, in the full-screen player or in the player on the page. The
 * title's options and which of them is chosen are those of `mediaOptionsController`.
 */
export interface PlayerPageController {
  readonly status: ReadonlySignal<PlaybackPhase>;
  /** What is being done, in the viewer's language; never empty. */
  readonly statusLine: ReadonlySignal<string>;
  /** Such as "Opción 2 de 3 · se cambiará automáticamente si falla". */
  readonly statusProgressText: ReadonlySignal<string>;
  /** Why it failed; null when there is no reason to tell. */
  readonly errorDetail: ReadonlySignal<string | null>;
  /** The next source follows by itself when this one fails. */
  readonly autoAdvance: ReadonlySignal<boolean>;
  /** The player on the page; null while there is none, as with the full-screen player. */
  readonly controller: ReadonlySignal<TarvixController | null>;
  /** The full-screen player covers the page. */
  readonly isCovered: ReadonlySignal<boolean>;
  /** Of the title that plays; null for something without one. */
  readonly item: ReadonlySignal<ItemBox | null>;
  /** Both false for a film. */
  readonly episodeSteps: ReadonlySignal<EpisodeSteps>;
  /** For the sheet of episodes, which shares what is loaded with the steps. */
  readonly series: SeriesEpisodes;
  /** The torrent that plays holds more than one video. */
  readonly hasTorrentFiles: ReadonlySignal<boolean>;

  /** One step back: out of a sheet, the page's controls, full screen; then the page closes, with the place kept. */
  requestClose(): Promise<void>;
  retryAllSources(): Promise<void>;
  stepEpisode(direction: -1 | 1): Promise<void>;
  /** From the sheet, which the caller has closed. */
  pickEpisode(item: ItemBox): Promise<void>;
  /** Has the viewer choose among the videos of the torrent. */
  openTorrentFiles(): Promise<void>;
}
