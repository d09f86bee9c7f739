/*
 * Draws a film or series as one button with its poster, the watch progress and an optional
 * caption, and a placeholder for the time of loading. Both take the same default width and derive
 * the picture's height from it through posterHeightFor, so the picture keeps its size when a card
 * replaces its placeholder.
 */
import type { CSSProperties } from "preact";
import type { ItemBox } from "../../shared/messages/index.ts";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import { AppImage, pictureSide } from "../pictures/app_image.tsx";
import { titlePicture } from "../pictures/title_picture.ts";
import { px } from "../pixels.ts";
import { MediaInfoRow } from "./media_info_row.tsx";
import { posterCardWidth, posterHeightFor } from "./poster_size.ts";
import { useTapOrHold } from "./tap_or_hold.ts";
import { WatchProgressBar } from "./watch_progress.tsx";
import "./poster_card.css";

export interface PosterCardProps {
  readonly item: ItemBox;
  readonly onTap: () => void;
  readonly onLongPress?: (() => void) | null;
  readonly focusNode?: FocusNode | null;
  /** Default: `posterCardWidth`; the height keeps its proportion. */
  readonly width?: number;
  /** Title and facts below the picture; true by default. */
  readonly hasCaption?: boolean;
  readonly style?: CSSProperties;
}

export function PosterCard(props: PosterCardProps) {
  // The default is read anew at each render, so a width set by setPosterCardWidth counts for cards
  // drawn after it. A width of 82 gives a picture 120 high.
  const { item, width = posterCardWidth, hasCaption = true } = props;
  const node = useFocusNode(props.focusNode);
  const handlers = useTapOrHold(props.onTap, props.onLongPress);
  // Without a caption the title becomes the button's accessible name, as the text that would give
  // it is gone. The caller's style is spread after the width and can override it.
  return (
    <button
      ref={node.attach}
      type="button"
      class="poster-card"
      style={{ width: px(width), ...props.style }}
      aria-label={hasCaption ? undefined : item.title}
      data-key={item.id}
      {...handlers}
    >
      <AppImage
        class="poster-card__picture"
        style={{ height: px(posterHeightFor(width)) }}
        {...titlePicture(item, item.posterPath)}
        decodeWidth={pictureSide(width)}
        errorView={
          <span class="poster-card__missing">
            <span>{item.title}</span>
          </span>
        }
      >
        <WatchProgressBar item={item} />
      </AppImage>
      {hasCaption && (
        <>
          <span class="poster-card__title">{item.title}</span>
          <MediaInfoRow item={item} />
        </>
      )}
    </button>
  );
}

interface PosterCardSkeletonProps {
  readonly width?: number;
  readonly hasCaption?: boolean;
  readonly style?: CSSProperties;
}

/** Of the same size, while the titles load. */
export function PosterCardSkeleton({ width = posterCardWidth, hasCaption = true, style }: PosterCardSkeletonProps) {
  // Hidden from screen readers, as it says nothing about a title. The two bars stand for the title
  // and the info row, and go when the caption does.
  return (
    <span class="poster-card poster-card--skeleton" style={{ width: px(width), ...style }} aria-hidden="true">
      <span class="poster-card__picture skeleton" style={{ height: px(posterHeightFor(width)) }} />
      {hasCaption && (
        <>
          <span class="skeleton skeleton--text" style={{ width: "80%" }} />
          <span class="skeleton skeleton--text" style={{ width: "45%" }} />
        </>
      )}
    </span>
  );
}
