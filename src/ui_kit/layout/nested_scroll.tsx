import { type ReadonlySignal, signal } from "@preact/signals";
import type { ComponentChildren, CSSProperties } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { scrollSmoothly } from "../focus/scrolling.ts";
import { px, zoomOf } from "../pixels.ts";
import "./nested_scroll.css";

/** Reads and moves a `NestedScroll`. */
export class NestedScrollController {
  readonly #offset = signal(0);
  readonly #kept = new Map<string, number>();
  #element: HTMLElement | null = null;
  #headerRange = 0;

  /** Of everything, in logical pixels. */
  get offset(): ReadonlySignal<number> {
    return this.#offset;
  }

  /** How far the content below the header is scrolled. */
  get innerOffset(): number {
    return Math.max(0, this.#offset.value - this.#headerRange);
  }

  /** Of a part of the content: there it begins below what stays visible. */
  innerOffsetOf(part: HTMLElement): number {
    const content = part.closest(".nested-scroll__content")!;
    return (part.getBoundingClientRect().top - content.getBoundingClientRect().top) / zoomOf(part);
  }

  /** Does nothing while there is no view. */
  animateInnerTo(offset: number, durationMs?: number): void {
    if (this.#element) scrollSmoothly(this.#element, 0, this.#headerRange + offset, durationMs);
  }

  expandHeader(): void {
    if (this.#element) scrollSmoothly(this.#element, 0, 0);
  }

  attach(element: HTMLElement, headerRange: number): () => void {
    this.#element = element;
    this.#headerRange = headerRange;
    const scrolled = () => {
      this.#offset.value = element.scrollTop;
      const collapsed = headerRange > 0 ? Math.min(1, element.scrollTop / headerRange) : 1;
      element.style.setProperty("--collapsed", collapsed.toFixed(3));
    };
    scrolled();
    element.addEventListener("scroll", scrolled, { passive: true });
    return () => {
      element.removeEventListener("scroll", scrolled);
      if (this.#element === element) this.#element = null;
    };
  }

  /** Each content has a place of its own; the header stays as it is. */
  enter(storageKey: string): () => void {
    const element = this.#element;
    if (!element) return () => {};
    const inner = this.#kept.get(storageKey) ?? 0;
    if (this.innerOffset > 0 || inner > 0) element.scrollTo({ top: this.#headerRange + inner, behavior: "instant" });
    return () => this.#kept.set(storageKey, this.innerOffset);
  }
}

interface NestedScrollProps {
  readonly controller: NestedScrollController;
  /** Its style sheet can follow `--collapsed`, from 0 (expanded) to 1. */
  readonly header: ComponentChildren;
  readonly expandedHeight: number;
  readonly collapsedHeight: number;
  /** A picture behind the header, which may reach below it; it moves away with the content. */
  readonly backdrop?: ComponentChildren;
  /** Stays visible below the collapsed header, such as a tab bar. */
  readonly pinned?: ComponentChildren;
  /** Names the content, whose scroll place is kept. */
  readonly storageKey: string;
  readonly children: ComponentChildren;
}

/** The header reaches behind the device's own bar at the top. */
const belowNotch = (height: number) => `calc(${px(height)} + env(safe-area-inset-top, 0px))`;

/** A page whose header collapses while its content scrolls. */
export function NestedScroll(props: NestedScrollProps) {
  const { controller, expandedHeight, collapsedHeight, storageKey } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const range = expandedHeight - collapsedHeight;
  useLayoutEffect(() => controller.attach(scroller.current!, range), [controller, range]);
  useLayoutEffect(() => controller.enter(storageKey), [controller, storageKey]);
  return (
    <div
      ref={scroller}
      class="nested-scroll"
      style={{ "--header-range": px(range), "--header-height": px(expandedHeight) } as CSSProperties}
    >
      {props.backdrop && <div class="nested-scroll__backdrop">{props.backdrop}</div>}
      <div class="nested-scroll__header" data-scroll-stays style={{ height: belowNotch(expandedHeight) }}>
        {props.header}
      </div>
      {props.pinned && (
        // A pixel higher: where pixels are scaled, the content would shimmer through between the two
        <div class="nested-scroll__pinned" data-scroll-stays style={{ top: belowNotch(collapsedHeight - 1) }}>
          {props.pinned}
        </div>
      )}
      <div class="nested-scroll__content">{props.children}</div>
    </div>
  );
}
