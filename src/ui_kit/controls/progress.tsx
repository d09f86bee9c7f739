/*
 * Draws progress as a ring or as a line, both of which get their progressbar role and ARIA values
 * from `meaning`. Without a value, the shape gets its class for movement and reports no current
 * value. A known value is clamped before it is drawn or reported.
 */
import { px } from "../pixels.ts";
import { pick } from "../texts/app_localizations.ts";
import "./progress.css";

interface ProgressProps {
  /** 0 to 1; without it the end isn't known. */
  readonly value?: number | null;
  readonly label?: string;
}

export function ProgressRing({ value = null, size = 40, label }: ProgressProps & { readonly size?: number }) {
  const width = Math.max(2, size / 12);
  // The stroke lies half outside the radius, so this keeps it within the view box: size 40 gives a
  // width of 3.33 and a radius of 18.33.
  const radius = (size - width) / 2;
  const length = 2 * Math.PI * radius;
  // Share of the circumference that the dash covers; while the end isn't known it is a fixed arc.
  const shown = value === null ? 0.28 : clamped(value);
  return (
    <span {...meaning(value, label)} class="progress-ring" style={{ width: px(size), height: px(size) }}>
      <svg
        class={value === null ? "progress-ring--turning" : undefined}
        viewBox={`0 0 ${size} ${size}`}
        fill="none"
        stroke="currentColor"
        stroke-width={width}
        stroke-linecap="round"
        aria-hidden="true"
      >
        <circle cx={size / 2} cy={size / 2} r={radius} opacity="0.18" />
        <circle
          class="progress-ring__done"
          cx={size / 2}
          cy={size / 2}
          r={radius}
          stroke-dasharray={`${length * shown} ${length}`}
          // Its round ends would show as a dot
          visibility={shown === 0 ? "hidden" : undefined}
        />
      </svg>
    </span>
  );
}

export function ProgressLine({ value = null, label }: ProgressProps) {
  const isKnown = value !== null;
  return (
    <span {...meaning(value, label)} class="progress-line">
      <span
        class={isKnown ? "progress-line__done" : "progress-line__done progress-line__done--moving"}
        style={isKnown ? { transform: `scaleX(${clamped(value)})` } : undefined}
      />
    </span>
  );
}

/**
 * Reports whole percents, so 0.256 becomes 26.
 */
function meaning(value: number | null, label = pick("Cargando", "Loading")) {
  return {
    role: "progressbar" as const,
    "aria-label": label,
    "aria-valuemin": 0,
    "aria-valuemax": 100,
    "aria-valuenow": value === null ? undefined : Math.round(clamped(value) * 100),
  };
}

function clamped(value: number): number {
  return Math.min(1, Math.max(0, value));
}
