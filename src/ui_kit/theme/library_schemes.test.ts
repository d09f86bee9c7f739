/*
 * Works out the colours of each built scheme from its seed with the Material colour library, and
 * compares them with the JSON that the application reads. A table gives each role its palette and
 * its lightness in the dark and in the light. The palettes all come from the seed's hue, except
 * the one for errors.
 */
import { Hct, TonalPalette } from "@material/material-color-utilities";
import { expect, test } from "vitest";
import { type Brightness, type ColorRole, colorRoles } from "./color_scheme.ts";
import { builtSchemes, type LibraryScheme } from "./library_schemes.ts";

type PaletteName = "primary" | "secondary" | "tertiary" | "error" | "neutral" | "variant";

/** Palette and lightness (0 black, 100 white) of each role: in the dark, in the light. */
const tones: Readonly<Record<ColorRole, readonly [PaletteName, dark: number, light: number]>> = {
  primary: ["primary", 80, 40],
  onPrimary: ["primary", 20, 100],
  primaryContainer: ["primary", 30, 90],
  onPrimaryContainer: ["primary", 90, 10],
  secondary: ["secondary", 80, 40],
  onSecondary: ["secondary", 20, 100],
  secondaryContainer: ["secondary", 30, 90],
  onSecondaryContainer: ["secondary", 90, 10],
  tertiary: ["tertiary", 80, 40],
  onTertiary: ["tertiary", 20, 100],
  tertiaryContainer: ["tertiary", 30, 90],
  onTertiaryContainer: ["tertiary", 90, 10],
  error: ["error", 80, 40],
  onError: ["error", 20, 100],
  errorContainer: ["error", 30, 90],
  onErrorContainer: ["error", 90, 10],
  surface: ["neutral", 6, 98],
  onSurface: ["neutral", 92, 10],
  surfaceContainerLowest: ["neutral", 4, 100],
  surfaceContainerLow: ["neutral", 10, 96],
  surfaceContainer: ["neutral", 12, 94],
  surfaceContainerHigh: ["neutral", 17, 92],
  surfaceContainerHighest: ["neutral", 22, 90],
  onSurfaceVariant: ["variant", 80, 30],
  outline: ["variant", 60, 50],
  outlineVariant: ["variant", 30, 80],
  shadow: ["neutral", 0, 0],
  scrim: ["neutral", 0, 0],
  inverseSurface: ["neutral", 90, 20],
  onInverseSurface: ["neutral", 20, 95],
  inversePrimary: ["primary", 40, 80],
  surfaceTint: ["primary", 80, 40],
};

/**
 * Gives six digits for each role with nothing between them, 192 for the 32 roles.
 * `buildLibraryScheme` cuts them apart by position, so both must walk `colorRoles` in the same
 * order.
 */
function colorsOf(scheme: LibraryScheme, brightness: Brightness): string {
  // The bitwise or sets the top bit and so gives a negative number; the shift makes it unsigned
  // again.
  const seed = Hct.fromInt((0xff000000 | Number.parseInt(scheme.seed.slice(1), 16)) >>> 0);
  // A weak seed is raised to 48 unless the scheme sets its own strength. `??` lets a strength of 0
  // stand, where `||` would replace it.
  const chroma = scheme.chroma ?? Math.max(48, seed.chroma);
  // A strength of 16 gives 8 for tertiary and 2 for neutral. From 48 upwards the caps keep neutral
  // at 6 and variant at 8.
  const palettes: Record<PaletteName, TonalPalette> = {
    primary: TonalPalette.fromHueAndChroma(seed.hue, chroma),
    secondary: TonalPalette.fromHueAndChroma(seed.hue, chroma / 3),
    tertiary: TonalPalette.fromHueAndChroma(seed.hue + 60, chroma / 2),
    error: TonalPalette.fromHueAndChroma(25, 84),
    neutral: TonalPalette.fromHueAndChroma(seed.hue, Math.min(chroma / 8, 6)),
    variant: TonalPalette.fromHueAndChroma(seed.hue, Math.min(chroma / 6, 8)),
  };
  return colorRoles
    .map((role) => {
      // Both lightnesses come from one row, so a new role needs its pair here.
      const [palette, dark, light] = tones[role];
      const value = palettes[palette].tone(brightness === "dark" ? dark : light) & 0xffffff;
      return value.toString(16).padStart(6, "0").toUpperCase();
    })
    .join("");
}

// After a change of the schemes, `vitest -u` writes the file anew.
test("the colours that lie ready are those that follow from the seeds", async () => {
  // Includes the standalone scheme, which is read from the same JSON.
  const colors = builtSchemes.map((scheme) => [
    scheme.id,
    { dark: colorsOf(scheme, "dark"), light: colorsOf(scheme, "light") },
  ]);
  const text = `${JSON.stringify(Object.fromEntries(colors), null, 2)}\n`;
  // The comparison with the file is asynchronous; without `await` the test could end before a
  // mismatch is reported.
  await expect(text).toMatchFileSnapshot("./library_colors.json");
});
