/*
 * Lays out the screen around the destinations: a rail or a bottom bar by the window's width,
 * neither on a TV, with the top bar over the home page. Wheel, pointer and scroll events from the
 * content go to one object that is given the controller's barHidden signal; the scaffold turns
 * that signal into the hidden state of the bar and the cast bars.
 */
import { useComputed } from "@preact/signals";
import { useMemo } from "preact/hooks";
import { CastBars } from "../../cast_flow/views/cast_bars.tsx";
import { find, follow } from "../../services/registry.ts";
import { inputMode, px } from "../../ui_kit/index.ts";
import { RatePromptHost } from "../rate_prompt/rate_prompt_host.tsx";
import { BarHiding } from "./bar_hiding.ts";
import { DeferredHost } from "./deferred_host.tsx";
import { DestinationPages } from "./destination_pages.tsx";
import { useLayoutForm } from "./layout_form.ts";
import { MainNavigationBar } from "./main_navigation_bar.tsx";
import { MainNavigationRail } from "./main_navigation_rail.tsx";
import { MainTopBar } from "./main_top_bar.tsx";
import "./main_scaffold.css";

export function MainScaffold() {
  const controller = find("mainLayoutController");
  const { isTv, shellTabIndex } = find("appStateController");
  const form = useLayoutForm();
  // Kept between renders, so that the three handlers below go on sharing one instance.
  const barHiding = useMemo(() => new BarHiding(controller.barHidden), [controller]);
  const hasBar = form === "bar" && !isTv;
  // Arrow keys have to reach the bar.
  const isBarHidden = controller.barHidden.value && inputMode.value !== "keys";
  // Without a cast controller the inset is 0. The scaffold renders again when the number changes.
  const castBars = useComputed(() => follow("castSessionController")?.castBarsBottomInset() ?? 0).value;
  // An inset of 60 becomes 68, while 0 stays 0 without the gap. Scroll events of inner elements
  // don't bubble, so they have to be caught in the capture phase.
  return (
    <div
      class="main-scaffold"
      data-form={isTv ? "tv" : form}
      data-bars-hidden={(hasBar && isBarHidden) || undefined}
      style={{ "--cast-bars": px(castBars && castBars + 8) }}
    >
      {!isTv && !hasBar && <MainNavigationRail isExtended={form === "wide-rail"} />}
      <div
        class="main-scaffold__content"
        onWheelCapture={barHiding.touched}
        onPointerDownCapture={barHiding.touched}
        onScrollCapture={barHiding.scrolled}
      >
        {(isTv || shellTabIndex.value === 0) && <MainTopBar />}
        <DestinationPages />
        <div class="main-scaffold__cast" inert={hasBar && isBarHidden}>
          <CastBars onMainLayout />
        </div>
      </div>
      {hasBar && <MainNavigationBar isHidden={isBarHidden} />}
      <DeferredHost />
      <RatePromptHost isTv={isTv} firstDelayMs={180_000} displayMs={25_000} />
    </div>
  );
}
