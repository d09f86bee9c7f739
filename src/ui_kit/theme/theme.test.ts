/*
 * Checks that the schemes built from seeds keep their known colours, and that the finished themes
 * can be read. The second part turns each preset and each library scheme into a dark and a light
 * case, builds the theme's properties from it and measures the contrast of fixed pairs of text and
 * background. A look added to either list is thus covered without a change here.
 */
import { describe, expect, test } from "vitest";
import { buildPresetTheme } from "./app_theme.ts";
import { contrastRatio, parseColor } from "./color.ts";
import type { ColorScheme } from "./color_scheme.ts";
import { themeGradient } from "./gradient.ts";
import { buildLibraryScheme, librarySchemes } from "./library_schemes.ts";
import { marquee, presetById, themePresets } from "./presets.ts";

test("schemes follow from their seeds", () => {
  // Joined into one string, the ids are checked for their order as well, which is the order in
  // which the looks are offered.
  expect(themePresets.map(({ id }) => id).join(" ")).toBe(
    "marquee neon ultraviolet sunset emerald ocean crimson rose gold graphite halloween muertos navidad nuevo_ano " +
      "san_valentin",
  );
  expect(presetById("ocean")!.darkScheme).toMatchObject({ surfaceContainerHigh: "#0E1E41", inverseSurface: "#EDF0F6" });
  // Within one scheme white goes on the primary colour and dark on the secondary, so the text
  // colour has to be chosen for each role by itself.
  expect(presetById("san_valentin")!.darkScheme).toMatchObject({ onPrimary: "#FFFFFF", onSecondary: "#10101A" });
  expect(themeGradient(marquee.darkScheme)).toEqual(["#F2336B", "#F97C54"]);
});

describe("every text can be read on its background", () => {
  // The 15 presets give 30 cases. The label names look and brightness, which is how a failing case
  // is told from the others.
  const schemes: [string, ColorScheme][] = [
    ...themePresets.flatMap(({ id, darkScheme, lightScheme }): [string, ColorScheme][] => [
      [`${id} dark`, darkScheme],
      [`${id} light`, lightScheme],
    ]),
    ...librarySchemes.flatMap((scheme): [string, ColorScheme][] => [
      [`${scheme.id} dark`, buildLibraryScheme(scheme, "dark")],
      [`${scheme.id} light`, buildLibraryScheme(scheme, "light")],
    ]),
  ];
  const pages = ["surface", "surface-container", "surface-container-high", "surface-container-highest"];
  // Names of properties without their leading dashes, text first. Five texts on four pages make 20
  // pairs; the five main roles and the five single pairs bring them to 30.
  const pairs = [
    ...["text-muted", "text-accent", "text-secondary", "text-error", "color-on-surface"].flatMap((text) =>
      pages.map((page) => [text, `color-${page}`]),
    ),
    ...["primary", "primary-container", "secondary", "tertiary", "error"].map((c) => [`text-on-${c}`, `color-${c}`]),
    ["text-on-fill-accent", "fill-accent"],
    ["color-on-inverse-surface", "color-inverse-surface"],
    ["color-on-secondary-container", "color-secondary-container"],
    ["color-on-tertiary-container", "color-tertiary-container"],
    ["color-on-error-container", "color-error-container"],
  ] as [string, string][];

  test.each(schemes)("%s", (_, scheme) => {
    const { properties } = buildPresetTheme(scheme);
    const color = (name: string) => properties[`--${name}`]!;
    // Collects the pairs that fail along with their ratios, so that one run shows all the weak
    // ones of a scheme instead of stopping at the first.
    const weak = pairs
      .map(([text, background]) => ({ text, background, ratio: contrastRatio(color(text), color(background)) }))
      .filter(({ ratio }) => ratio < 4.5);
    expect(weak).toEqual([]);
    // The property is a piece of CSS, from which the colours are picked out. White on a luminance
    // of 0.3 has a contrast of 1.05 / 0.35 = 3; the limit of 2.99 leaves a little room for
    // rounding to hexadecimal colours.
    const shaded = color("gradient-accent-shaded").match(/#\w{6}/g)!;
    // Large bold text.
    expect(Math.min(...shaded.map((end) => contrastRatio("#FFFFFF", end)))).toBeGreaterThanOrEqual(2.99);
    // Readability must come from the texts: the scheme's main colour has to arrive unaltered.
    // Parsing both sides keeps a different spelling of the same colour from counting.
    expect(parseColor(scheme.primary)).toEqual(parseColor(color("color-primary")));
  });
});
