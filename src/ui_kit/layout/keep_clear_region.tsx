import type { ComponentChildren, RefObject } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

/** A part of the screen that the floating player window must not cover. */
export interface KeepClearArea {
  readonly isMounted: boolean;
  /** On the screen, in logical pixels. */
  box(): { readonly left: number; readonly top: number; readonly width: number; readonly height: number };
}

const areas = new Set<KeepClearArea>();

export const keepClearAreas: ReadonlySet<KeepClearArea> = areas;

/** For what is drawn already: the answered reference takes its element. */
export function useKeepClear<T extends HTMLElement>(): RefObject<T | null> {
  const region = useRef<T>(null);
  useLayoutEffect(() => {
    const element = region.current!;
    const area: KeepClearArea = {
      get isMounted() {
        // What is hidden, or on a page below another one, can't be used
        return element.isConnected && !element.closest("[inert]");
      },
      box: () => element.getBoundingClientRect(),
    };
    areas.add(area);
    return () => void areas.delete(area);
  }, []);
  return region;
}

export function KeepClearRegion({ children }: { readonly children: ComponentChildren }) {
  return <div ref={useKeepClear<HTMLDivElement>()}>{children}</div>;
}
