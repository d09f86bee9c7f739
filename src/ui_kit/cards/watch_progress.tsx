import { effect } from "@preact/signals";
import type { CSSProperties } from "preact";
import { useEffect, useState } from "preact/hooks";
import { findOrNull } from "../../services/registry.ts";
import { progressItemId } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import "./watch_progress.css";

/** A card that is only flung past isn't worth a question. */
const restMs = 150;

/** How much of the title was watched; nothing when that isn't known or not wanted. */
export function WatchProgressBar({ item }: { item: ItemBox }) {
  const [ratio, setRatio] = useState<number | null>(null);
  const id = progressItemId(item);
  useEffect(() => {
    let isShown = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const pages = findOrNull("navigator")?.pages;
    const ownPage = pages?.peek().at(-1)?.key;
    const read = async () => {
      const progress = await findOrNull("persistentBox")?.readProgress(id);
      if (isShown) setRatio(progress?.ratio ?? null);
    };
    const stop = effect(() => {
      clearTimeout(timer);
      // Read again when the viewer comes back from the player.
      if (pages && pages.value.at(-1)?.key !== ownPage) return;
      if (findOrNull("appStateController")?.seekOpt.value) timer = setTimeout(read, restMs);
      else setRatio(null);
    });
    return () => {
      isShown = false;
      clearTimeout(timer);
      stop();
    };
  }, [id]);
  if (!ratio || ratio <= 0) return null;
  return <span class="watch-progress" style={{ "--watched": `${Math.min(1, ratio) * 100}%` } as CSSProperties} />;
}
