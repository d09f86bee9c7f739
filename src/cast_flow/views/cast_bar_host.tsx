import type { ComponentChildren } from "preact";
import { px } from "../../ui_kit/index.ts";
import { CastBars, useCastBarsHeight } from "./cast_bars.tsx";
import "./cast_bar_host.css";

/** Ends the screen with the bars; the page in front ends above them. */
export function CastBarHost({ children }: { readonly children: ComponentChildren }) {
  return (
    <div class="cast-bar-host" style={{ "--cast-bars": px(useCastBarsHeight({ onMainLayout: false })) }}>
      {children}
      <div class="cast-bar-host__bars">
        <CastBars onMainLayout={false} />
      </div>
    </div>
  );
}
