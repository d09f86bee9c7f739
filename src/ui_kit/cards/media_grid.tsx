import type { ReadonlySignal } from "@preact/signals";
import type { CSSProperties, VNode } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { sameItemOrEpisode } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { FocusNode } from "../focus/focus_node.ts";
import { scrollSmoothly } from "../focus/scrolling.ts";
import { NextIcon } from "../icons.ts";
import { useMeasuredWidth } from "../layout/measured_width.ts";
import { useKeptScroll, usePlaceKey } from "../layout/page_place.tsx";
import { cellsToDraw, useVisibleLines } from "../layout/visible_lines.ts";
import { px } from "../pixels.ts";
import { pick } from "../texts/app_localizations.ts";
import { MediaListCard } from "./media_list_card.tsx";
import { NowPlayingCard } from "./now_playing_card.tsx";
import { openItem } from "./open_item.ts";
import { PosterCard, PosterCardSkeleton } from "./poster_card.tsx";
import { posterHeightFor } from "./poster_size.ts";
import { RowPager } from "./row_pager.tsx";
import { episodePageTiles, gridTiles, rowTiles, type Tiles } from "./tiles.ts";
import "./media_grid.css";

export interface MediaGridProps {
  readonly items: readonly ItemBox[] | ReadonlySignal<readonly ItemBox[]>;
  /**
   * "grid" scrolls by itself and fills its parent, "sliver" is part of what scrolls around it, "row" is one line that
   * reaches from edge to edge of the page.
   */
  readonly form?: "grid" | "sliver" | "row";
  /** Default: an episode offers its ways to play, a film or series opens its page. */
  readonly onItem?: (item: ItemBox) => void;
  readonly onLongPress?: (item: ItemBox) => void;
  /** A changed key builds a new view; it also names the place to scroll back to. */
  readonly viewKey?: string;
  /** Empty cards behind the titles, while more are on their way. */
  readonly isLoading?: boolean;
  /** The end comes near; called again only when there are more titles. */
  readonly onEndNear?: () => void;
  /** Those on screen, whenever they change. */
  readonly onShown?: (items: readonly ItemBox[]) => void;
  /** Accessible name of the list. */
  readonly label?: string;
  /** Episodes too are shown by their posters, for a list in which they stand among films and series. */
  readonly postersOnly?: boolean;
  /** The posters alone, a little smaller. */
  readonly isCompact?: boolean;
  /** Puts a card at the end of a row that leads to all that belongs to it. */
  readonly onSeeAll?: () => void;
  /** The episode that plays: marked, and in the middle of a grid that appears. */
  readonly playing?: PlayingEpisode | null;
}

interface PlayingEpisode {
  readonly item: ItemBox;
  /** Of its card. */
  readonly focusNode: FocusNode;
}

export function MediaGrid(props: MediaGridProps) {
  const items = "value" in props.items ? props.items.value : props.items;
  return <GridView key={props.viewKey} {...props} items={items} />;
}

const skeletons = 12;
/** The place in each list, so that its card is there again when the viewer comes back to the page. */
const lastFocused = new Map<string, number>();

function GridView(props: MediaGridProps & { readonly items: readonly ItemBox[] }) {
  const { items, form = "grid", isLoading = false, onEndNear, viewKey, label, isCompact } = props;
  const isRow = form === "row";
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const width = useMeasuredWidth(list, !isRow);
  const isEpisodes = !props.postersOnly && items[0]?.type === "episode";
  const tiles = isRow
    ? rowTiles(isEpisodes, isCompact)
    : isEpisodes && form === "sliver"
      ? episodePageTiles(width)
      : gridTiles(isEpisodes, width, isCompact);
  const awaited = isLoading ? (isRow ? skeletons : Math.max(tiles.columns * 2, 1)) : 0;
  const hasLastCard = isRow && !isLoading && items.length > 0 && props.onSeeAll !== undefined;
  const count = items.length + awaited + (hasLastCard ? 1 : 0);
  const lines = Math.ceil(count / tiles.columns);
  const step = isRow ? tiles.width + tiles.gap : tiles.height + tiles.lineGap;
  const range = useVisibleLines(list, { axis: isRow ? "horizontal" : "vertical", count: width > 0 ? lines : 0, step });
  const place = usePlaceKey(viewKey ?? form);
  const [focusedIndex, setFocusedIndex] = useState(() => lastFocused.get(place) ?? null);
  useKeptScroll(scroller, form === "sliver" ? null : (viewKey ?? form));

  const { playing } = props;
  const playingIndex = playing ? items.findIndex((item) => sameItemOrEpisode(item, playing.item)) : -1;
  const isLaidOut = width > 0;
  useLayoutEffect(() => {
    if (form !== "grid" || playingIndex < 0 || !isLaidOut) return;
    const top = list.current!.offsetTop + Math.floor(playingIndex / tiles.columns) * step;
    const free = scroller.current!.clientHeight - tiles.height;
    scroller.current!.scrollTo({ top: top - free / 2, behavior: "instant" });
  }, [playingIndex, isLaidOut]);

  const isEndNear = range.end >= lines - 2 && items.length > 0;
  useEffect(() => {
    if (isEndNear) onEndNear?.();
  }, [isEndNear, items.length]);

  const { onShown } = props;
  useEffect(() => {
    if (range.end > range.first) onShown?.(items.slice(range.first * tiles.columns, range.end * tiles.columns));
  }, [range, items, tiles.columns]);

  const cards = useCards(props, tiles, isRow, isEpisodes, playingIndex);
  const indices = cellsToDraw(range, width > 0 ? focusedIndex : null, tiles.columns, count);

  const size = isRow
    ? { width: px(lines * step - tiles.gap), height: px(tiles.height) }
    : { height: px(Math.max(0, lines * step - tiles.lineGap)) };
  const content = (
    // biome-ignore lint/a11y/useSemanticElements: its entries are buttons
    <div
      ref={list}
      class="media-grid__list"
      role="group"
      aria-label={label}
      aria-busy={isLoading || undefined}
      style={size}
      onFocusCapture={(event) => {
        const { key } = (event.target as HTMLElement).dataset;
        const index = key === "all" ? items.length : items.findIndex(({ id }) => id === key);
        if (index < 0) return;
        lastFocused.set(place, index);
        setFocusedIndex(index);
      }}
      onBlurCapture={() => setFocusedIndex(null)}
    >
      {indices.map((index) => cards(index))}
    </div>
  );
  if (form === "sliver") {
    return (
      <div class="media-grid" data-key={viewKey}>
        {content}
      </div>
    );
  }
  return (
    <div class={`media-grid media-grid--${form}`} data-key={viewKey}>
      <div
        ref={scroller}
        class="media-grid__scroller"
        data-axis={isRow ? "horizontal" : "vertical"}
        data-focus-group="last"
      >
        {content}
      </div>
      {isRow && <RowPager scroller={scroller} turn={(direction) => turnPage(scroller.current!, direction)} />}
    </div>
  );
}

/** The same card for the same title as long as nothing about it changes, so that scrolling only draws new ones. */
function useCards(
  props: MediaGridProps & { readonly items: readonly ItemBox[] },
  tiles: Tiles,
  isRow: boolean,
  isEpisodes: boolean,
  playingIndex: number,
) {
  const { items } = props;
  const latest = useRef(props);
  latest.current = props;
  const kept = useRef({ items: null as readonly ItemBox[] | null, layout: "", cards: new Map<number, VNode>() });
  const layout = `${tiles.width} ${tiles.columns} ${props.onLongPress !== undefined} ${props.isLoading} ${playingIndex}`;
  if (kept.current.layout !== layout || kept.current.items !== items) {
    kept.current = { items, layout, cards: new Map() };
  }
  return (index: number): VNode => {
    const { cards } = kept.current;
    let card = cards.get(index);
    if (!card) cards.set(index, (card = make(index)));
    return card;
  };

  function make(index: number): VNode {
    const column = isRow ? index : index % tiles.columns;
    const line = isRow ? 0 : Math.floor(index / tiles.columns);
    const style: CSSProperties = {
      position: "absolute",
      left: px(column * (tiles.width + tiles.gap)),
      top: px(line * (tiles.height + tiles.lineGap)),
    };
    const item = items[index];
    const { onSeeAll, isCompact } = props;
    if (!item && onSeeAll && !props.isLoading) {
      return <SeeAllCard key="all" tiles={tiles} style={style} onTap={() => latest.current.onSeeAll?.()} />;
    }
    if (!item) {
      return <PosterCardSkeleton key={`skeleton ${index}`} width={tiles.width} hasCaption={!isCompact} style={style} />;
    }
    const shared = {
      item,
      onTap: () => (latest.current.onItem ?? openItem)(item),
      onLongPress: props.onLongPress ? () => latest.current.onLongPress?.(item) : null,
    };
    if (!isEpisodes) {
      return <PosterCard key={item.id} {...shared} width={tiles.width} hasCaption={!isCompact} style={style} />;
    }
    const size = { width: px(tiles.width), height: px(tiles.height) };
    const card = { ...shared, style: { ...style, ...size } };
    if (index !== playingIndex) return <MediaListCard key={item.id} {...card} />;
    return <NowPlayingCard key={item.id} {...card} focusNode={props.playing!.focusNode} />;
  }
}

interface SeeAllCardProps {
  readonly tiles: Tiles;
  readonly style: CSSProperties;
  readonly onTap: () => void;
}

function SeeAllCard({ tiles, style, onTap }: SeeAllCardProps) {
  const size = { width: px(tiles.width), height: px(posterHeightFor(tiles.width)) };
  return (
    <button type="button" class="media-grid__all" data-key="all" style={{ ...style, ...size }} onClick={onTap}>
      <NextIcon size={32} aria-hidden="true" />
      {pick("Ver todo", "See all")}
    </button>
  );
}

/** A screen further, less what helps to find the place again. */
function turnPage(row: HTMLElement, direction: number): void {
  scrollSmoothly(row, row.scrollLeft + direction * row.clientWidth * 0.8, 0);
}
