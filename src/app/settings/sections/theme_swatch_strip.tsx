/*
 * Draws one round of radio buttons for the looks offered by the theme controller, each painted
 * with its own colours. The position in `displays` is the identity of a look: it is used both to
 * ask whether the look is selected and to select it. A tap goes to the controller, and the strip
 * keeps no selection of its own.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { find } from "../../../services/registry.ts";
import { CheckIcon, pick, type Swatch, scrollIntoMiddle } from "../../../ui_kit/index.ts";
import "./theme_swatch_strip.css";

/** All looks, in their dark or light colours. */
export function ThemeSwatchStrip() {
  const controller = find("themeSettingsController");
  const isDark = find("themeService").isDark.value;
  const strip = useRef<HTMLDivElement>(null);
  // Runs before the first paint, so the strip doesn't visibly jump. The empty dependency list
  // keeps later picks from moving it under the user's finger.
  useLayoutEffect(() => {
    // Finds the swatch by the aria-checked that ThemeSwatch sets, so that attribute matters for
    // more than accessibility. With no look selected nothing scrolls.
    const chosen = strip.current?.querySelector('[aria-checked="true"]');
    if (chosen) scrollIntoMiddle(chosen, "horizontal");
  }, []);
  return (
    <div
      ref={strip}
      class="theme-swatch-strip"
      role="radiogroup"
      aria-label={pick("Esquema de color", "Color scheme")}
      data-focus-group="selected"
      data-axis="horizontal"
    >
      {controller.displays.map((display, position) => (
        <ThemeSwatch
          key={display.name}
          name={display.name}
          swatch={isDark ? display.darkSwatch : display.lightSwatch}
          isSelected={controller.isThemeChoiceSelected(position)}
          onTap={() => void controller.selectThemeChoice(position)}
        />
      ))}
    </div>
  );
}

interface ThemeSwatchProps {
  readonly name: string;
  readonly swatch: Swatch;
  /**
   * Drives both the check mark and aria-checked.
   */
  readonly isSelected: boolean;
  readonly onTap: () => void;
}

/** A small screen in the colours of the look. */
function ThemeSwatch({ name, swatch, isSelected, onTap }: ThemeSwatchProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: arrow keys move between the swatches, they don't choose
    <button
      type="button"
      class="theme-swatch"
      role="radio"
      aria-checked={isSelected}
      aria-label={name}
      data-key={name}
      data-tooltip={name}
      style={{ background: swatch.appBar }}
      onClick={onTap}
    >
      <span class="theme-swatch__main" style={{ background: swatch.primary, color: swatch.appBar }}>
        {isSelected && <CheckIcon size={18} strokeWidth={3} aria-hidden="true" />}
      </span>
      <span class="theme-swatch__others">
        <span style={{ background: swatch.secondary }} />
        <span style={{ background: swatch.tertiary }} />
      </span>
    </button>
  );
}
