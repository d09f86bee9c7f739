import { AppImage, type PictureAddress } from "../../ui_kit/index.ts";
import "./details_backdrop.css";

interface DetailsBackdropProps {
  readonly wide: PictureAddress;
  /** Fills the place softly until the wide picture is there, or when there is none. */
  readonly poster: PictureAddress;
}

/** Behind the head of a page, fading into it. */
export function DetailsBackdrop({ wide, poster }: DetailsBackdropProps) {
  return (
    <div class="details-backdrop">
      <div class="details-backdrop__pictures">
        {poster.src && <AppImage class="details-backdrop__soft" {...poster} errorView={<span />} />}
        {wide.src && <AppImage key={wide.src} class="details-backdrop__wide" {...wide} errorView={<span />} />}
      </div>
    </div>
  );
}
