/*
 * Gives the engine's native view a place in the page and ties the controller to it for as long as
 * the component is mounted.
 */
import { h } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { platform } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { VlcController } from "./vlc_controller.ts";

/** The engine's own view, in which its player lives. */
export function VlcPlayer({ controller }: { readonly controller: VlcController }) {
  const place = useRef<HTMLDivElement>(null);
  // The effect runs once the div is in the page, so place.current is set. Another controller
  // detaches the old one first, then creates a new view.
  useLayoutEffect(() => {
    const { engineOptions: options } = controller;
    const viewId = platform().playerViews.create(place.current!, { options, fit: "fill" });
    controller.attachView(viewId).catch((error) => log(`The VLC view has no player: ${errorText(error)}`));
    return () => void controller.detachView();
  }, [controller]);
  return h("div", { ref: place, style: { width: "100%", height: "100%", overflow: "hidden", background: "#000" } });
}
