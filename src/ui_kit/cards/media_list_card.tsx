/*
 * Draws an episode as one button: a picture with the watch progress over it, then the info row,
 * the title and, if there is one, the overview. The handlers of useTapOrHold and the focus node
 * are both attached to the button itself, so a tap anywhere on the card counts for the whole of
 * it.
 */
import type { ComponentChildren, CSSProperties } from "preact";
import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import { AppImage } from "../pictures/app_image.tsx";
import { titlePicture } from "../pictures/title_picture.ts";
import { MediaInfoRow } from "./media_info_row.tsx";
import { useTapOrHold } from "./tap_or_hold.ts";
import { WatchProgressBar } from "./watch_progress.tsx";
import "./media_list_card.css";

export interface MediaListCardProps {
  readonly item: ItemBox;
  readonly onTap: () => void;
  /**
   * Null or absent leaves an ordinary button that answers clicks alone.
   */
  readonly onLongPress?: (() => void) | null;
  readonly isTv?: boolean;
  readonly focusNode?: FocusNode | null;
  /**
   * A list that places its cards absolutely passes their position and size here.
   */
  readonly style?: CSSProperties;
  readonly class?: string;
  /** Read out in place of the texts. */
  readonly label?: string;
  /** Of its list, the one that everything is about now. */
  readonly isCurrent?: boolean;
  /** Over the picture. */
  readonly children?: ComponentChildren;
}

/** An episode; fills the tile that its list gives it. */
export function MediaListCard(props: MediaListCardProps) {
  const { item, onTap, onLongPress, focusNode, style, label, isCurrent, children } = props;
  const node = useFocusNode(focusNode);
  const handlers = useTapOrHold(onTap, onLongPress);
  // A src that begins with "/" is taken as a TMDB path and becomes a w300 address below; any other
  // goes to the image unchanged. The headers are passed along in both cases.
  const { src, headers } = titlePicture(item, item.backdropPath, item.posterPath);
  return (
    <button
      ref={node.attach}
      type="button"
      class={`media-list-card ${props.class ?? ""}`}
      style={style}
      data-key={item.id}
      aria-label={label}
      aria-current={isCurrent || undefined}
      {...handlers}
    >
      <AppImage
        class="media-list-card__picture"
        src={src?.startsWith("/") ? tmdbImageUrl(src, "w300") : src}
        headers={headers}
      >
        <WatchProgressBar item={item} />
        {children}
      </AppImage>
      <span class="media-list-card__text">
        <MediaInfoRow item={item} />
        <strong class="media-list-card__title">{item.title}</strong>
        {item.overview && <span class="media-list-card__overview">{item.overview}</span>}
      </span>
    </button>
  );
}
