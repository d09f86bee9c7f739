/*
 * Draws a title's name, a line of facts and its story, for use on top of a picture. The name is a
 * logo when one is wanted and known; plain text takes its place otherwise, and also serves as the
 * logo's error view.
 */
import { itemExtras } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { AppImage, MediaInfoRow, pictureSide } from "../../ui_kit/index.ts";
import "./title_headline.css";

const logoSize = { width: 280, height: 84 };

interface TitleHeadlineProps {
  readonly item: ItemBox;
  /** Its name as a picture, when there is one. */
  readonly hasLogo?: boolean;
}

/** Name, facts and the beginning of the story, to stand on a title's wide picture. */
export function TitleHeadline({ item, hasLogo = true }: TitleHeadlineProps) {
  // The spotlight passes false for slides that are still far off, so their logos aren't loaded
  // before the pictures; the written name stands there meanwhile.
  const logo = hasLogo ? itemExtras(item).logoUrl : null;
  const name = <strong class="title-headline__name">{item.title}</strong>;
  return (
    <span class="title-headline">
      {logo ? (
        <AppImage
          key={logo}
          class="title-headline__logo"
          src={logo}
          fit="contain"
          decodeWidth={pictureSide(logoSize.width)}
          decodeHeight={pictureSide(logoSize.height)}
          placeholder={null}
          errorView={name}
        />
      ) : (
        name
      )}
      <span class="title-headline__facts">
        <MediaInfoRow item={item} />
        {item.year !== null && <span>{item.year}</span>}
        {item.genres && <span class="title-headline__genres">{item.genres}</span>}
      </span>
      {item.overview && <span class="title-headline__overview">{item.overview}</span>}
    </span>
  );
}
