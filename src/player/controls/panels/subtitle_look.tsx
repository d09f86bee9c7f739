/*
 * Offers the subtitle colours as swatches and writes a subtitle delay as text. The chosen colour
 * lives with the caller: a press reports a number through `choose`, and the mark moves when that
 * number comes back as `color`.
 */
import { CheckIcon, cssColor, pick } from "../../../ui_kit/index.ts";

const colors = [
  { argb: 0xffffffff, name: () => pick("Blanco", "White") },
  { argb: 0xffffeb3b, name: () => pick("Amarillo", "Yellow") },
  { argb: 0xff00bcd4, name: () => pick("Cian", "Cyan") },
  { argb: 0xff69f0ae, name: () => pick("Verde claro", "Light green") },
];

interface SubtitleColorsProps {
  /** An ARGB number; another than those on offer marks none of them. */
  readonly color: number;
  readonly choose: (color: number) => void;
}

export function SubtitleColors({ color, choose }: SubtitleColorsProps) {
  return (
    <div class="subtitle-style__colors">
      {colors.map(({ argb, name }) => (
        <button
          key={argb}
          type="button"
          class="swatch"
          aria-label={name()}
          aria-pressed={argb === color}
          style={{ "--swatch": cssColor(argb) }}
          onClick={() => choose(argb)}
        >
          {argb === color && <CheckIcon size={16} strokeWidth={3} aria-hidden="true" />}
        </button>
      ))}
    </div>
  );
}

/** "+0.25 s": later than in the file. */
export function formatSubtitleDelay(milliseconds: number): string {
  // Fractions of a millisecond are cut off first, so -0.6 reads "0.0 s" without a sign.
  const whole = Math.trunc(milliseconds);
  if (whole === 0) return "0.0 s";
  // Whole seconds get one decimal, others two: 1000 gives "+1.0 s", -250 gives "-0.25 s". The
  // minus comes from the number itself.
  const seconds = (whole / 1000).toFixed(whole % 1000 === 0 ? 1 : 2);
  return `${whole > 0 ? "+" : ""}${seconds} s`;
}
