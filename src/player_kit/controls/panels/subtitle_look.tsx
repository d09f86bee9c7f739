/*
 * Draws the swatches for a subtitle color and words a subtitle delay. The swatch nearest to the
 * given color is marked, so one is pressed even when that exact color isn't on offer. A press
 * hands the swatch's ARGB number to `choose`; the mark moves once a new `color` comes in, as no
 * choice is kept here.
 */
import { CheckIcon, cssColor, pick } from "../../../ui_kit/index.ts";

const colors = [
  { argb: 0xffffffff, name: () => pick("Blanco", "White") },
  { argb: 0xffffeb3b, name: () => pick("Amarillo", "Yellow") },
  { argb: 0xff00bcd4, name: () => pick("Cian", "Cyan") },
  { argb: 0xff69f0ae, name: () => pick("Verde claro", "Light green") },
];

interface SubtitleColorsProps {
  /** An ARGB number; the most similar one on offer is marked. */
  readonly color: number;
  readonly choose: (color: number) => void;
}

export function SubtitleColors({ color, choose }: SubtitleColorsProps) {
  const marked = mostSimilarTo(color);
  return (
    <div class="subtitle-style__colors">
      {colors.map(({ argb, name }) => (
        <button
          key={argb}
          type="button"
          class="swatch"
          aria-label={name()}
          aria-pressed={argb === marked}
          style={{ "--swatch": cssColor(argb) }}
          onClick={() => choose(argb)}
        >
          {argb === marked && <CheckIcon size={16} strokeWidth={3} aria-hidden="true" />}
        </button>
      ))}
    </div>
  );
}

function mostSimilarTo(color: number): number {
  // Squared differences of blue, green and red. Alpha, in the top eight bits, is left out, so a
  // translucent white still marks white.
  const distance = (other: number) =>
    [0, 8, 16].reduce((sum, shift) => sum + (((color >>> shift) & 0xff) - ((other >>> shift) & 0xff)) ** 2, 0);
  // On a tie the earlier color stays.
  return colors.map(({ argb }) => argb).reduce((best, argb) => (distance(argb) < distance(best) ? argb : best));
}

/** "+0.25 s": later than in the file. */
export function formatSubtitleDelay(milliseconds: number): string {
  // Cut first, so that 0.4 gives "0.0 s" without a sign; -1000 gives "-1.0 s".
  const whole = Math.trunc(milliseconds);
  if (whole === 0) return "0.0 s";
  const seconds = (whole / 1000).toFixed(whole % 1000 === 0 ? 1 : 2);
  return `${whole > 0 ? "+" : ""}${seconds} s`;
}
