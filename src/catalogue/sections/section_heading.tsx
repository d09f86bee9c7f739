/*
 * Draws a section's name with its optional flag and subtitle, as a button with an arrow when there
 * is a tap handler and as plain text otherwise.
 */
import type { SectionSite } from "../../shared/messages/index.ts";
import { NextIcon } from "../../ui_kit/index.ts";
import "./section_heading.css";

interface SectionHeadingProps {
  readonly section: SectionSite;
  /** Without it the heading leads nowhere. */
  readonly onTap?: () => void;
}

export function SectionHeading({ section: { name, subtitle, flag }, onTap }: SectionHeadingProps) {
  // Shared by both branches below, so name and flag are the same with and without the button; the
  // subtitle stays outside it.
  const text = (
    <>
      <h2 class="section-heading__name">{name}</h2>
      {flag && <span class="section-heading__flag">{flag}</span>}
    </>
  );
  return (
    <header class="section-heading">
      {onTap ? (
        <button type="button" class="section-heading__line" data-key="heading" onClick={onTap}>
          {text}
          <NextIcon class="section-heading__arrow" size={20} aria-hidden="true" />
        </button>
      ) : (
        <div class="section-heading__line">{text}</div>
      )}
      {subtitle && <p class="section-heading__subtitle">{subtitle}</p>}
    </header>
  );
}
