/*
 * Renders one container per destination: home for as long as a tab is selected, the others just
 * while their tab shows. Each container loads its page's code when first needed and keeps the
 * result in a map outside the components, so a tab that is opened again renders without waiting.
 * With the arrow keys, home also takes its last focus back.
 */
import { type Signal, useSignal } from "@preact/signals";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import type { PageView } from "../../navigation/route_table.ts";
import { find } from "../../services/registry.ts";
import { inputMode } from "../../ui_kit/index.ts";
import { type ShellDestination, shellDestinations } from "./shell_destinations.ts";
import "./destination_pages.css";

/** The home page stays, with all that it has loaded; the others are there only while their tab shows. */
export function DestinationPages() {
  const { isTv, shellTabIndex } = find("appStateController");
  const tab = isTv ? 0 : shellTabIndex.value;
  const hasSite = find("mainLayoutController").selectedSiteIndex.value >= 0;
  const home = useRef<HTMLElement | null>(null);
  useLayoutEffect(() => {
    // On the way back the control that had the focus is gone with its page.
    const isFocusLost = document.activeElement === document.body;
    if (tab === 0 && isFocusLost && inputMode.peek() === "keys") home.current?.focus({ preventScroll: true });
  }, [tab]);
  // Without a selected tab home goes too, along with what it holds.
  if (tab < 0) return <div class="destination-pages" />;
  return (
    // The other pages are "main" themselves.
    <div class="destination-pages" role={tab === 0 ? "main" : undefined} data-focus-group="last">
      {shellDestinations.map((destination, index) => {
        const isCurrent = index === tab;
        if (!isCurrent && index !== 0) return null;
        // On a TV the tab is fixed at 0, so home is the one page there, and it waits until a site
        // is selected.
        if (index === 0 && isTv && !hasSite) return null;
        return (
          <div
            key={destination.label}
            class="destination-pages__page"
            data-key={destination.label}
            data-current={isCurrent || undefined}
            inert={!isCurrent}
            onFocusIn={({ target }) => {
              if (index === 0) home.current = target as HTMLElement;
            }}
          >
            <LoadedPage destination={destination} />
          </div>
        );
      })}
    </div>
  );
}

/**
 * Outlives the containers, which lose their own state when their tab closes.
 */
const loadedPages = new Map<ShellDestination, PageView>();

function LoadedPage({ destination }: { destination: ShellDestination }) {
  const view: Signal<PageView | null> = useSignal(loadedPages.get(destination) ?? null);
  useEffect(() => {
    if (view.value) return;
    void destination.load().then((loaded) => {
      // A page that was left before its code arrived is still entered here, so the next visit
      // finds it.
      loadedPages.set(destination, loaded);
      view.value = loaded;
    });
  }, [destination, view]);
  const View = view.value;
  return View && <View />;
}
