/*
 * Shows the image of the cast media, with a cast icon as the view for errors.
 */
import { AppImage, CastConnectedIcon } from "../../ui_kit/index.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import "./cast_picture.css";

interface CastPictureProps {
  readonly media: CastMediaRequest | null;
  readonly iconSize: number;
}

/** What is cast; as large as its surroundings make it. */
export function CastPicture({ media, iconSize }: CastPictureProps) {
  // The icon's size comes from the caller, as the bar and the panel need different ones. Missing
  // media or a missing imageUrl gives a null source.
  const noPicture = (
    <span class="cast-picture__none">
      <CastConnectedIcon size={iconSize} aria-hidden="true" />
    </span>
  );
  return <AppImage class="cast-picture" src={media?.imageUrl ?? null} errorView={noPicture} />;
}
