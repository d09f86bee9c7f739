import type { ComponentChildren } from "preact";
import type { TarvixControlsConfiguration } from "../page_player/configuration/controls_configuration.ts";
import type { TarvixTorrentFile } from "../shared/torrent_status.ts";

export interface TorrentFileQuestion {
  readonly torrentName: string;
  /** Those that can be played. */
  readonly files: readonly TarvixTorrentFile[];
  /** -1: the engine chose. */
  readonly currentIndex: number;
  /** What plays when nobody chooses. */
  readonly largestIndex: number;
}

/** What the page's views do for its controller. */
export interface PlayerPageViews {
  /** Over the player on the page; also when that has failed. */
  readonly overlay: ComponentChildren;
  controlsFor(optionTitle: string | null): TarvixControlsConfiguration;
  /** Ends when the sheet is closed; what is picked goes to `pickEpisode`. */
  showEpisodes(): Promise<void>;
  /** Null: closed without a choice, or another sheet is open. */
  chooseTorrentFile(question: TorrentFileQuestion): Promise<number | null>;
  /** The viewer goes back: closes the sheet, else hides the page's own controls. False when there is neither. */
  closeTopmost(): boolean;
}
