import { effect, type ReadonlySignal } from "@preact/signals";
import type { KeepClearRect } from "../../shared/channels/native_player.ts";
import { keepClearAreas } from "../../ui_kit/index.ts";
import { sendMiniLayout } from "../native/native_player_client.ts";

/** Tells the player's floating window what it must not cover, for as long as it shows. */
export function reportKeepClear(isMiniShowing: ReadonlySignal<boolean>): () => void {
  return effect(() => {
    if (!isMiniShowing.value) return;
    let sent = "[]";
    let frame = 0;
    const report = () => {
      frame = requestAnimationFrame(report);
      const areas = shownAreas();
      const text = JSON.stringify(areas);
      if (text === sent) return;
      sent = text;
      sendMiniLayout(areas);
    };
    report();
    return () => cancelAnimationFrame(frame);
  });
}

/** As far as they are on the screen, in the order in which they appeared. */
function shownAreas(): readonly KeepClearRect[] {
  const areas: KeepClearRect[] = [];
  for (const area of keepClearAreas) {
    if (!area.isMounted) continue;
    const { left, top, width, height } = area.box();
    const [right, bottom] = [Math.min(innerWidth, left + width), Math.min(innerHeight, top + height)];
    const [startX, startY] = [Math.max(0, left), Math.max(0, top)];
    if (width <= 0 || height <= 0 || right <= startX || bottom <= startY) continue;
    areas.push([Math.round(startX), Math.round(startY), Math.round(right), Math.round(bottom)]);
  }
  return areas;
}
