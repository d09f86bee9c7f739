/*
 * Opens a side panel with one season's episodes and plays the one picked. The opening function
 * makes one EpisodesModalController and gives it to both the heading and the content, so the
 * season tabs and the grid work on the same state. The content shows a failure first, then a ring,
 * then a notice with a retry button, and the grid only when there are episodes. The controller is
 * disposed of after the panel has ended.
 */
import { useLayoutEffect, useState } from "preact/hooks";
import { showSidePanel } from "../../../player_kit/controls/panels/show_side_panel.tsx";
import type { ItemBox } from "../../../shared/messages/index.ts";
import {
  EmptyState,
  FocusNode,
  inputMode,
  MediaGrid,
  noEpisodesText,
  ProgressRing,
  pick,
  RetryButton,
  SeasonTabBar,
  seasonName,
  TvSeriesIcon,
} from "../../../ui_kit/index.ts";
import type { PlayerPageController } from "../../page/player_page_controller.ts";
import { panelPlayerOf } from "../panel_player.ts";
import { EpisodesModalController } from "./episodes_modal_controller.ts";
import "./episodes_sheet.css";

/** Has the viewer choose among the episodes of the series that plays. Ends when it has closed. */
export async function showEpisodesSheet(page: PlayerPageController): Promise<void> {
  // Peeked once, so the grid keeps marking the item that played when the sheet was opened.
  const playing = page.item.peek();
  const episodes = new EpisodesModalController(page.series, playing);
  const title = pick("Episodios", "Episodes");
  await showSidePanel(panelPlayerOf(page), {
    title,
    heading: () => <SeasonTabs episodes={episodes} title={title} />,
    maxWidth: 920,
    class: "episodes-sheet",
    content: ({ close }) => (
      <EpisodesSheet
        episodes={episodes}
        playing={playing}
        onPick={(item) => {
          // The panel closes without waiting for the episode: the promise of the sheet follows the
          // panel, not the start of playback.
          close();
          void page.pickEpisode(item);
        }}
      />
    ),
  });
  episodes.dispose();
}

function SeasonTabs({ episodes, title }: { readonly episodes: EpisodesModalController; readonly title: string }) {
  const { tabs } = episodes;
  return tabs ? <SeasonTabBar controller={tabs} labels={episodes.labels.map(seasonName)} /> : <h2>{title}</h2>;
}

interface EpisodesSheetProps {
  readonly episodes: EpisodesModalController;
  readonly playing: ItemBox | null;
  readonly onPick: (item: ItemBox) => void;
}

function EpisodesSheet({ episodes, playing, onPick }: EpisodesSheetProps) {
  const failure = episodes.failure.value;
  if (failure !== null) return <EmptyState icon={TvSeriesIcon} title={failure} />;
  const { season } = episodes;
  // No season yet counts as loading; the empty notice must wait until a season has really come
  // back with no episodes.
  if (!season || season.isLoading) return <ProgressRing />;
  if (season.episodes.length === 0) {
    return (
      <EmptyState icon={TvSeriesIcon} title={noEpisodesText()}>
        <RetryButton onTap={() => void episodes.loadSeason()} />
      </EmptyState>
    );
  }
  // The key mounts a new grid for each season. Without it the focus effect, which runs on mount
  // only, would not run again and the old focus node would be kept.
  return <EpisodeGrid key={season.label} season={season} playing={playing} onPick={onPick} />;
}

interface EpisodeGridProps extends Omit<EpisodesSheetProps, "episodes"> {
  readonly season: NonNullable<EpisodesModalController["season"]>;
}

function EpisodeGrid({ season, playing, onPick }: EpisodeGridProps) {
  const [focusNode] = useState(() => new FocusNode());
  useLayoutEffect(() => {
    // Whoever looks through the seasons stays among them
    const isOnTab = document.activeElement?.matches("[role=tab]");
    if (inputMode.peek() === "keys" && !isOnTab) focusNode.requestFocus();
  }, []);
  return (
    <MediaGrid
      items={season.episodes}
      viewKey={`modal-season-${playing?.id}-${season.label}`}
      label={seasonName(season.label)}
      playing={playing && { item: playing, focusNode }}
      onItem={onPick}
    />
  );
}
