/*
 * Shows a paragraph closed at first and offers the toggle only if the closed text is cut off. An
 * observer measures again when the paragraph's size changes, since another width breaks the lines
 * differently.
 */
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { pick } from "../texts/app_localizations.ts";
import "./read_more_text.css";

/** Four lines; a tap shows the rest, and another one hides it again. */
export function ReadMoreText({ text }: { readonly text: string }) {
  const paragraph = useRef<HTMLParagraphElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [isLong, setIsLong] = useState(false);
  useLayoutEffect(() => {
    const element = paragraph.current!;
    const measure = () => {
      // Measured only while closed: an open paragraph has nothing cut off, so `isLong` would turn
      // false and take the button away. A height of 0 means it isn't laid out, and the last answer
      // stays. One pixel of difference, such as 97 to 96, counts as fitting.
      if (!isOpen && element.clientHeight > 0) setIsLong(element.scrollHeight > element.clientHeight + 1);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [text, isOpen]);
  const toggle = () => setIsOpen(!isOpen);
  return (
    <div class="read-more-text">
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button does the same */}
      <p
        ref={paragraph}
        class={isOpen ? "read-more-text__text" : "read-more-text__text read-more-text__text--closed"}
        onClick={isLong ? toggle : undefined}
      >
        {text}
      </p>
      {isLong && (
        <button type="button" class="read-more-text__button" aria-expanded={isOpen} onClick={toggle}>
          {isOpen ? pick("Leer menos", "Read less") : pick("Leer más", "Read more")}
        </button>
      )}
    </div>
  );
}
