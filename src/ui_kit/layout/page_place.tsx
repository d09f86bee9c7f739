import { type ComponentChildren, createContext } from "preact";
import { useContext, useLayoutEffect, useRef } from "preact/hooks";
import { followFocusPlace } from "../focus/focus_place.ts";

const PageId = createContext("");
const scrollOffsets = new Map<string, number>();

interface PagePlaceProps {
  /** The same whenever the viewer comes back to this opened page. */
  readonly id: string;
  /** Whether the page is the one in front; pages below may stay as they are. */
  readonly isInFront?: boolean;
  readonly children: ComponentChildren;
}

/** Around each page: the viewer finds the focus and the scrolled lists where they were. */
export function PagePlace({ id, isInFront = true, children }: PagePlaceProps) {
  const region = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (isInFront ? followFocusPlace(region.current!, id) : undefined), [id, isInFront]);
  return (
    <PageId.Provider value={id}>
      <div ref={region} class="page-place" style={{ display: "contents" }}>
        {children}
      </div>
    </PageId.Provider>
  );
}

/** A view's name on its opened page, under which it can keep something for the viewer's return. */
export function usePlaceKey(name: string): string {
  return `${useContext(PageId)}/${name}`;
}

/** Keeps the place of a scrolling view; null keeps nothing. */
export function useKeptScroll(scroller: { readonly current: HTMLElement | null }, name: string | null): void {
  const key = usePlaceKey(name ?? "");
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || name === null) return;
    const isRow = element.dataset.axis === "horizontal";
    const kept = scrollOffsets.get(key);
    if (kept) element.scrollTo({ [isRow ? "left" : "top"]: kept, behavior: "instant" });
    const scrolled = () => scrollOffsets.set(key, isRow ? element.scrollLeft : element.scrollTop);
    element.addEventListener("scroll", scrolled, { passive: true });
    return () => element.removeEventListener("scroll", scrolled);
  }, [scroller, key, name]);
}
