/*
 * Draws the name of a title in one of two forms, chosen by `expansion`. From the threshold up it
 * is a heading with the logo, where there is one, and a line with year and rating; below it, only
 * the name is left. The name's size grows steadily with the same number.
 */
import type { CSSProperties } from "preact";
import { itemExtras } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { AppImage, px } from "../../ui_kit/index.ts";
import { releaseYear } from "./info_tab/info_texts.ts";
import "./details_meta_line.css";

interface DetailsMetaLineProps {
  readonly item: ItemBox | null;
  /** 1: with logo and facts; 0: only the name. */
  readonly expansion: number;
  /** Of the name; default: that of the text around it. */
  readonly color?: string;
  readonly logoHeight: number;
  readonly baseFontSize: number;
  /** At the start of the line, not in the middle. */
  readonly alignStart?: boolean;
}

/**
 * The hero header passes 0 and 1, which fall on either side; a value in between, say 0.5, still
 * shows the name alone.
 */
const leastForFacts = 0.65;

/** A title's logo or name, and below it year and rating. */
export function DetailsMetaLine(props: DetailsMetaLineProps) {
  const { item, expansion, color, logoHeight, baseFontSize, alignStart = false } = props;
  const hasFacts = expansion >= leastForFacts;
  const logo = item && hasFacts ? itemExtras(item).logoUrl : null;
  // One element for three uses: as the title itself, and in place of a logo that is loading or has
  // failed.
  const name = (
    <span class="details-meta-line__name" style={{ color }}>
      {item?.title}
    </span>
  );
  // With a base size of 18 the name is 18 px at expansion 0 and 18 + 6 = 24 px at 1.
  return (
    <div
      class={alignStart ? "details-meta-line details-meta-line--start" : "details-meta-line"}
      style={{ "--base-logo-height": px(logoHeight), "--name-size": px(baseFontSize + 6 * expansion) } as CSSProperties}
    >
      {hasFacts ? (
        <h1 class="details-meta-line__title">
          {logo ? (
            <AppImage
              class="details-meta-line__logo"
              src={logo}
              fit="contain"
              label={item?.title}
              placeholder={name}
              errorView={name}
            />
          ) : (
            name
          )}
        </h1>
      ) : (
        name
      )}
      {hasFacts && item && <Facts item={item} />}
    </div>
  );
}

function Facts({ item }: { readonly item: ItemBox }) {
  const year = releaseYear(item);
  // A missing rating counts as 0, and 0 is treated as unrated. The dot between the two needs both:
  // 2021 with 7.5 gives "2021  ·  7.5", without a rating just "2021".
  const rating = item.voteAverage ?? 0;
  if (!year && rating <= 0) return null;
  return (
    <p class="details-meta-line__facts">
      {year}
      {year && rating > 0 && "  ·  "}
      {rating > 0 && <span class="details-meta-line__rating">{rating.toFixed(1)}</span>}
    </p>
  );
}
