import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { ExpandIcon, PillButton, pick } from "../../ui_kit/index.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import "./episodes_below.css";

/** For so long after a tap, what comes late above the episodes doesn't push them out of sight again. */
const followMs = 2000;

/** How much of the episodes has to be seen to speak for itself, in logical pixels. */
const tellingHeight = 100;

/** Says from the beginning that there are episodes, and leads to them, for as long as they are further down. */
export function EpisodesBelow({ details, children }: TitleDetailsProps & { readonly children: ComponentChildren }) {
  const episodes = useRef<HTMLDivElement>(null);
  const areBelow = useSignal(false);
  useEffect(() => {
    const sight = new IntersectionObserver(
      ([entry]) => {
        areBelow.value = !entry!.isIntersecting && entry!.boundingClientRect.top > 0;
      },
      { rootMargin: `0px 0px -${tellingHeight}px` },
    );
    sight.observe(episodes.current!);
    return () => sight.disconnect();
  }, [areBelow]);
  const stopFollowing = useRef(() => {});
  useEffect(() => () => stopFollowing.current(), []);
  const lead = () => {
    stopFollowing.current();
    const { scroll } = details;
    const target = episodes.current!;
    const growth = new ResizeObserver(() => {
      const offset = scroll.innerOffsetOf(target);
      if (offset > scroll.innerOffset) scroll.animateInnerTo(offset, 400);
    });
    const ending = new AbortController();
    stopFollowing.current = () => {
      growth.disconnect();
      ending.abort();
    };
    growth.observe(target.parentElement!);
    setTimeout(stopFollowing.current, followMs);
    for (const ownMove of ["wheel", "pointerdown", "keydown"]) {
      window.addEventListener(ownMove, stopFollowing.current, { signal: ending.signal });
    }
  };
  return (
    <>
      {/* Arrow keys get there by themselves. */}
      <div class="episodes-below__way" data-focus-skip-inside>
        {areBelow.value && (
          <PillButton look="filled" onTap={lead}>
            <span class="pill-button__label">{pick("Episodios", "Episodes")}</span>
            <ExpandIcon size={20} aria-hidden="true" />
          </PillButton>
        )}
      </div>
      <div ref={episodes}>{children}</div>
    </>
  );
}
