import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

/** A part of the screen that the floating player window must not cover. */
export interface KeepClearArea {
  readonly isMounted: boolean;
  /** On the screen, in logical pixels. */
  box(): { readonly left: number; readonly top: number; readonly width: number; readonly height: number };
}

const areas = new Set<KeepClearArea>();

export const keepClearAreas: ReadonlySet<KeepClearArea> = areas;

export function KeepClearRegion({ children }: { readonly children: ComponentChildren }) {
  const region = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = region.current!;
    const area: KeepClearArea = {
      get isMounted() {
        return element.isConnected;
      },
      box: () => element.getBoundingClientRect(),
    };
    areas.add(area);
    return () => void areas.delete(area);
  }, []);
  return <div ref={region}>{children}</div>;
}
