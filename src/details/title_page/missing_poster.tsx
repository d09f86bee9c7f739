/*
 * Draws a large icon in an empty picture's place: a film for "movie", a series for any other type.
 */
import type { MediaType } from "../../shared/messages/index.ts";
import { MovieIcon, TvSeriesIcon } from "../../ui_kit/index.ts";
import "./missing_poster.css";

/** In place of a title's picture. */
export function MissingPoster({ type }: { readonly type: MediaType }) {
  const KindIcon = type === "movie" ? MovieIcon : TvSeriesIcon;
  return (
    <span class="missing-poster">
      <KindIcon size="30%" strokeWidth={1.3} aria-hidden="true" />
    </span>
  );
}
