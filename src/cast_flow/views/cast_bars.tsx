import { useComputed } from "@preact/signals";
import { find, follow } from "../../services/registry.ts";
import { lazyView } from "../../ui_kit/index.ts";

const ActiveCastBars = lazyView(async () => (await import("./active_cast_bars.tsx")).ActiveCastBars);

/** Height of the bars in that place; 0 when they stand in the other one, or there are none. */
export function useCastBarsHeight({ onMainLayout }: CastBarsProps): number {
  return useComputed(() => {
    const session = follow("castSessionController");
    const [path] = find("navigator").currentRoute.value.split("?");
    return session && (path === "/mainlayout") === onMainLayout ? session.castBarsBottomInset() : 0;
  }).value;
}

interface CastBarsProps {
  /** The main layout places them above its own bar; elsewhere they end the screen. */
  readonly onMainLayout: boolean;
}

/** What is on its way to the receiver, and what plays there. */
export function CastBars({ onMainLayout }: CastBarsProps) {
  return useCastBarsHeight({ onMainLayout }) > 0 ? <ActiveCastBars isFloating={onMainLayout} /> : null;
}
