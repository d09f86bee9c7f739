/*
 * Shows one state of the chosen season at a time: loading, no labels, a search without a hit, the
 * episodes, or an empty season with a retry button. The order of the tests decides which one wins.
 */
import {
  EmptyState,
  MediaGrid,
  noEpisodesText,
  ProgressRing,
  RetryButton,
  SearchIcon,
  TvSeriesIcon,
} from "../../ui_kit/index.ts";
import { nothingFoundText } from "./season_texts.ts";
import type { SeasonsProps } from "./seasons_header.tsx";

/** The episodes of the chosen season. */
export function EpisodesPanel({ seasons }: SeasonsProps) {
  return (
    <div class="series-seasons__episodes">
      <Episodes seasons={seasons} />
    </div>
  );
}

function Episodes({ seasons }: SeasonsProps) {
  // Comes first, because there are no tabs yet while the seasons are being asked for.
  if (seasons.loading.value) return <ProgressRing />;
  if (!seasons.rangeTabs.value) return null;
  if (seasons.isNothingFound.value)
    return <EmptyState icon={SearchIcon} title={nothingFoundText(seasons.query.value)} />;
  const label = seasons.selectedLabel.value;
  if (seasons.episodes.value.length > 0) {
    return <MediaGrid form="sliver" items={seasons.episodes} viewKey={`season ${label}`} />;
  }
  // Retrying works because the controller takes a label without episodes as not loaded and asks
  // again.
  return (
    <EmptyState icon={TvSeriesIcon} title={noEpisodesText()}>
      <RetryButton onTap={() => void seasons.loadEpisodes(label)} />
    </EmptyState>
  );
}
