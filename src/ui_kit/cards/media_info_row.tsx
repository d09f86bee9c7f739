import { episodeShortLabel } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick } from "../texts/app_localizations.ts";
import "./media_info_row.css";

/** One line: the rating and what kind of title it is. A single element, as long lists have many of them. */
export function MediaInfoRow({ item }: { item: ItemBox }) {
  const rating = item.voteAverage ?? 0;
  if (rating <= 0) return <span class="media-info-row">{kindOf(item)}</span>;
  return (
    <span class="media-info-row media-info-row--rated">
      {rating.toFixed(1)}
      {"\u2002"}
      {kindOf(item)}
    </span>
  );
}

function kindOf(item: ItemBox): string {
  if (item.type === "movie") return pick("Película", "Movie");
  if (item.type === "tv") return pick("Serie", "Series");
  return episodeShortLabel(item) ?? pick("Episodio", "Episode");
}
