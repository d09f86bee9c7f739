/*
 * Keeps the --bottom-bar property of the surrounding player equal to the height of the bar, in
 * pixels. The observer also reports once when it starts, so the first height needs no measuring of
 * its own.
 */
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";

/** Tells the subtitles how high it is: they stand above it. */
export function BottomBar({ children }: { readonly children: ComponentChildren }) {
  const bar = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const place = bar.current!.closest<HTMLElement>(".tarvix-player");
    const observer = new ResizeObserver(() => {
      place?.style.setProperty("--bottom-bar", `${bar.current!.offsetHeight}px`);
    });
    observer.observe(bar.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <footer ref={bar} class="page-player__bottom">
      {children}
    </footer>
  );
}
