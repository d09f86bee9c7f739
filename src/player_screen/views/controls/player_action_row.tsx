/*
 * Draws the buttons that the page adds to its player: sources for any title, episode buttons for
 * an episode, and a file chooser when the torrent's files are there. What shows is read from the
 * page's signals while rendering, so it follows them. Sheets are opened through callbacks of the
 * caller, while steps and torrent files go to the page controller.
 */
import { IconButton } from "../../../player_kit/controls/icon_button.tsx";
import { OptionTile } from "../../../player_kit/controls/option_tile.tsx";
import {
  PlaylistIcon,
  pick,
  SkipNextIcon,
  SkipPreviousIcon,
  SourceIcon,
  VideoFileIcon,
} from "../../../ui_kit/index.ts";
import type { PlayerPageController } from "../../page/player_page_controller.ts";

/**
 * Left to the caller, so the row and the overflow menu needn't know how a sheet is shown.
 */
export interface PageSheets {
  readonly showSources: () => void;
  readonly showEpisodes: () => void;
}

export interface PlayerActionRowProps {
  readonly page: PlayerPageController;
  readonly sheets: PageSheets;
}

/** What the page adds to the bar of its player. */
export function PlayerActionRow({ page, sheets }: PlayerActionRowProps) {
  return (
    <>
      <OptionTile icon={SourceIcon} label={pick("Fuente", "Source")} onTap={sheets.showSources} />
      {page.item.value?.type === "episode" && (
        <>
          <EpisodeStepButton page={page} direction={-1} />
          <OptionTile icon={PlaylistIcon} label={pick("Episodios", "Episodes")} onTap={sheets.showEpisodes} />
          <EpisodeStepButton page={page} direction={1} />
        </>
      )}
      {page.hasTorrentFiles.value && (
        <IconButton
          icon={VideoFileIcon}
          label={pick("Cambiar video del torrent", "Change the torrent's video")}
          press={() => void page.openTorrentFiles()}
        />
      )}
    </>
  );
}

interface EpisodeStepButtonProps {
  readonly page: PlayerPageController;
  /**
   * -1 is the episode before, 1 the one after; the value goes to stepEpisode as it is.
   */
  readonly direction: -1 | 1;
}

/** Nothing where there is no episode that way. */
function EpisodeStepButton({ page, direction }: EpisodeStepButtonProps) {
  // Read from the signal at each render, so a button can appear later, once the neighbours are
  // known.
  const { hasPrevious, hasNext } = page.episodeSteps.value;
  // For -1 with hasPrevious false and hasNext true this gives null: the other direction has no
  // say.
  if (!(direction === 1 ? hasNext : hasPrevious)) return null;
  const label =
    direction === 1 ? pick("Episodio siguiente", "Next episode") : pick("Episodio anterior", "Previous episode");
  return (
    <IconButton
      icon={direction === 1 ? SkipNextIcon : SkipPreviousIcon}
      label={label}
      press={() => void page.stepEpisode(direction)}
    />
  );
}
