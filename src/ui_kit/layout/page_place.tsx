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

/** Keeps the place of a scrolling view under its name on the page. */
export function useKeptScroll(scroller: { readonly current: HTMLElement | null }, name: string | null): void {
  const page = useContext(PageId);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || name === null) return;
    const key = `${page}/${name}`;
    const isRow = element.dataset.axis === "horizontal";
    const kept = scrollOffsets.get(key);
    if (kept) element.scrollTo({ [isRow ? "left" : "top"]: kept, behavior: "instant" });
    const scrolled = () => scrollOffsets.set(key, isRow ? element.scrollLeft : element.scrollTop);
    element.addEventListener("scroll", scrolled, { passive: true });
    return () => element.removeEventListener("scroll", scrolled);
  }, [scroller, page, name]);
}
