/*
 * Shows a section's titles as large slides in one row that scrolls sideways, and tells which
 * sections qualify for that. The check demands a wide picture for each title, which is why a slide
 * uses the path without testing it again. A slide's text is there from the start, while its
 * picture and logo wait until the slide comes near the visible part of the row.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { ItemBox, SectionSite } from "../../shared/messages/index.ts";
import { AppImage, openItem, RowPager } from "../../ui_kit/index.ts";
import { TitleHeadline } from "./title_headline.tsx";
import "./spotlight.css";

const fewest = 3;

/** A row whose titles all have a wide picture. */
export function canBeSpotlight({ isGrid, items }: SectionSite): boolean {
  // An empty picture path counts as none, and a single episode rules out the whole section. The
  // minimum also gives `turn` the two slides that it measures.
  return !isGrid && items.length >= fewest && items.every((item) => item.backdropPath && item.type !== "episode");
}

interface SpotlightProps {
  readonly items: readonly ItemBox[];
  readonly label: string;
}

/** The titles that a page opens with, large, one beside the other. */
export function Spotlight({ items, label }: SpotlightProps) {
  const row = useRef<HTMLDivElement>(null);
  const turn = (direction: number) => {
    const view = row.current!;
    const [first, second] = view.querySelectorAll<HTMLElement>(".spotlight__slide");
    // The distance between two neighbours' left edges includes the gap: with edges at 16 and 916,
    // a direction of -1 scrolls by -900.
    view.scrollBy({ left: direction * (second!.offsetLeft - first!.offsetLeft), behavior: "smooth" });
  };
  return (
    <div class="spotlight">
      {/* biome-ignore lint/a11y/useSemanticElements: its entries are buttons */}
      <div ref={row} class="spotlight__row" role="group" aria-label={label} data-focus-group="last">
        {items.map((item, index) => (
          <Slide key={item.id} item={item} isFirst={index === 0} />
        ))}
      </div>
      <RowPager scroller={row} turn={turn} />
    </div>
  );
}

function Slide({ item, isFirst }: { readonly item: ItemBox; readonly isFirst: boolean }) {
  const slide = useRef<HTMLButtonElement>(null);
  const isNear = useIsNear(slide, isFirst);
  return (
    <button
      ref={slide}
      type="button"
      class="spotlight__slide"
      aria-label={item.title}
      data-key={item.id}
      onClick={() => openItem(item)}
    >
      {isNear && <AppImage class="spotlight__picture" src={tmdbImageUrl(item.backdropPath!, "w1280")} />}
      <span class="spotlight__text">
        <TitleHeadline item={item} hasLogo={isNear} />
      </span>
    </button>
  );
}

/** Once a slide has come near, its picture stays. */
function useIsNear(slide: { readonly current: HTMLElement | null }, isFirst: boolean): boolean {
  const [isNear, setIsNear] = useState(isFirst);
  useEffect(() => {
    if (isNear) return;
    // The margin adds 60% of the row's width on either side, so in a row 1000 pixels wide a slide
    // counts as near from 600 pixels beyond the edge.
    const watch = new IntersectionObserver(
      ([entry]) => {
        if (entry!.isIntersecting) setIsNear(true);
      },
      { root: slide.current!.parentElement, rootMargin: "0px 60%" },
    );
    watch.observe(slide.current!);
    // Runs as soon as `isNear` turns true, and the effect then returns early, so no slide is
    // watched longer than needed.
    return () => watch.disconnect();
  }, [slide, isNear]);
  return isNear;
}
