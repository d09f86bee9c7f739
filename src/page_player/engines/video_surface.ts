/*
 * Renders an empty box and has the platform show a player's picture there.
 */
import { h } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { platform } from "../../platform/index.ts";

/** The picture of a player of the player channel. */
export function VideoSurface({ textureId }: { textureId: number }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const hide = platform().videoSurfaces.show(textureId, place.current!);
    // Preact runs this cleanup before another id is shown and on removal.
    return hide || undefined;
  }, [textureId]);
  return h("div", { ref: place, style: { width: "100%", height: "100%" } });
}
