/*
 * Draws the view that the engine's platform builds, in a frame that gets the film's size and fit
 * as style values. Platforms with `applyVideoFit` fit the picture themselves, so their frame is
 * simply filled, except for "none".
 */
import { useComputed } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import type { VideoFit } from "../../configuration/player_configuration.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import "./video_picture.css";

interface VideoPictureProps {
  readonly controller: TarvixController;
  readonly fit: VideoFit;
}

/** The film's picture in its box. That of a new source comes when it plays. */
export function VideoPicture({ controller, fit }: VideoPictureProps) {
  const { dataSource, hasPlayed, videoController } = controller.state;
  // Holds the source at mounting for as long as this view lives; `peek` reads it without following
  // it.
  const [sourceAtStart] = useState(() => dataSource.peek());
  const player = videoController.value;
  const size = useComputed(() => videoController.value?.value.value.size);
  const isReady = useComputed(() => (videoController.value?.value.value.duration ?? null) !== null);
  const textureId = player?.textureId ?? null;
  const hasOwnView = player?.platform.applyVideoFit !== undefined;
  useEffect(() => {
    if (textureId !== null) void player?.platform.applyVideoFit?.(textureId, fit);
  }, [player, textureId, fit]);
  if (!player || textureId === null) return null;
  // A known duration marks the film as ready. The first source may then show at once, but a later
  // one in the same view waits until it has played.
  const isShown = isReady.value && (hasPlayed.value || dataSource.value === sourceAtStart);
  // A platform that fits its own picture gets its view built even before the film is ready.
  if (!isShown && !hasOwnView) return null;

  const { width = 0, height = 0 } = size.value ?? {};
  // Until both sides are known the frame is 16:9.
  const isKnown = width > 0 && height > 0;
  return (
    <div class="video-picture">
      <div
        class="video-picture__frame"
        data-fit={hasOwnView && fit !== "none" ? "fill" : fit}
        style={{
          "--width": isKnown ? width : 16,
          "--height": isKnown ? height : 9,
          "--density": devicePixelRatio || 1,
        }}
      >
        {player.platform.buildView(textureId)}
      </div>
    </div>
  );
}
