/*
 * Draws a titled section that a button opens and closes. The content stays in the document while
 * closed, so its state survives; inert keeps focus and taps out of it meanwhile.
 */
import type { ComponentChildren } from "preact";
import { useId, useState } from "preact/hooks";
import { ExpandIcon } from "../icons.ts";
import "./expanding_section.css";

interface ExpandingSectionProps {
  readonly title: ComponentChildren;
  readonly children: ComponentChildren;
  readonly startsOpen?: boolean;
}

export function ExpandingSection({ title, children, startsOpen = false }: ExpandingSectionProps) {
  // The starting value counts only at the first drawing; changing startsOpen later neither opens
  // nor closes the section.
  const [isOpen, setIsOpen] = useState(startsOpen);
  // Links the button to the frame it controls, and differs between sections on the same page.
  const id = useId();
  return (
    <section class="expanding-section" data-open={isOpen || undefined}>
      <button
        type="button"
        class="expanding-section__title"
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={() => setIsOpen(!isOpen)}
      >
        {title}
        <ExpandIcon class="expanding-section__arrow" size={20} aria-hidden="true" />
      </button>
      <div id={id} class="expanding-section__frame" inert={!isOpen}>
        <div class="expanding-section__content">{children}</div>
      </div>
    </section>
  );
}
