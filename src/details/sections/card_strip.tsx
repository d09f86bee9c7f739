import type { ComponentChildren } from "preact";
import { useRef } from "preact/hooks";
import { useKeptScroll } from "../../ui_kit/index.ts";
import "./card_strip.css";

interface CardStripProps {
  readonly title?: string;
  /** Names the place to scroll back to. */
  readonly viewKey: string;
  readonly label?: string;
  readonly children: ComponentChildren;
}

/** Cards in one line that scrolls from edge to edge of the page. */
export function CardStrip({ title, viewKey, label = title, children }: CardStripProps) {
  const strip = useRef<HTMLDivElement>(null);
  useKeptScroll(strip, viewKey);
  return (
    <section class="card-strip">
      {title && <h2 class="section-title">{title}</h2>}
      {/* biome-ignore lint/a11y/useSemanticElements: its entries are buttons */}
      <div
        ref={strip}
        class="card-strip__cards"
        role="group"
        aria-label={label}
        data-axis="horizontal"
        data-focus-group="last"
      >
        {children}
      </div>
    </section>
  );
}
