/*
 * Draws the scrubber's current hint, or nothing without one. The hint's key is also the key of the
 * wave and the icon, so a jump with a new key mounts both afresh, even on the same side.
 */
import { Forward10Icon, Replay10Icon } from "../../../ui_kit/index.ts";
import type { Scrubber } from "../scrubber.ts";
import "./skip_hint.css";

/** A jump that was just made, at the side that was tapped. */
export function SkipHint({ scrubber }: { readonly scrubber: Scrubber }) {
  const hint = scrubber.hint.value;
  if (!hint) return null;
  const isForward = hint.direction === 1;
  const Glyph = isForward ? Forward10Icon : Replay10Icon;
  return (
    <div class="skip-hint" data-side={isForward ? "right" : "left"} role="status">
      <i key={hint.key} class="skip-hint__wave" />
      <Glyph key={`icon ${hint.key}`} size={34} aria-hidden="true" />
      <strong>
        {isForward ? "+" : "−"}
        {hint.seconds} s
      </strong>
    </div>
  );
}
