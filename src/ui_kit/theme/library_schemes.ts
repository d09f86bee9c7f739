import { Hct, TonalPalette } from "@material/material-color-utilities";
import type { Brightness, ColorRole, ColorScheme } from "./color_scheme.ts";

/** A named colour scheme whose roles follow from one seed colour. */
export interface LibraryScheme {
  /** Stable; this is what is stored. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly seed: string;
  /** How colourful the main colours are; the seed's own strength when missing. */
  readonly chroma?: number;
}

export const librarySchemes: readonly LibraryScheme[] = [
  { id: "indigo", name: "Indigo", description: "Deep violet blue", seed: "#4F5BD5" },
  { id: "sky", name: "Sky", description: "Clear daylight blue", seed: "#2389DA" },
  { id: "lagoon", name: "Lagoon", description: "Turquoise over dark water", seed: "#00A6A6" },
  { id: "jade", name: "Jade", description: "Cool polished green", seed: "#1F9D73" },
  { id: "forest", name: "Forest", description: "Quiet leaf green", seed: "#3C7D3F" },
  { id: "olive", name: "Olive", description: "Muted yellow green", seed: "#7D8B2F" },
  { id: "honey", name: "Honey", description: "Warm golden yellow", seed: "#D99A1C" },
  { id: "amber", name: "Amber", description: "Glowing orange gold", seed: "#E07B16" },
  { id: "terracotta", name: "Terracotta", description: "Baked clay red", seed: "#C4573A" },
  { id: "cherry", name: "Cherry", description: "Bright ripe red", seed: "#D52B45" },
  { id: "magenta", name: "Magenta", description: "Vivid purple pink", seed: "#C2359B" },
  { id: "orchid", name: "Orchid", description: "Soft flower purple", seed: "#9A55C8" },
  { id: "lavender", name: "Lavender", description: "Pale violet calm", seed: "#8C84C9", chroma: 32 },
  { id: "sand", name: "Sand", description: "Dry light brown", seed: "#A98A5B", chroma: 24 },
  { id: "slate", name: "Slate", description: "Blue tinted grey", seed: "#64748B", chroma: 16 },
  { id: "silver", name: "Silver", description: "Grey without a tint", seed: "#8E8E93", chroma: 0 },
];

/** In force when neither a preset nor a scheme was chosen. */
export const defaultLibraryScheme = librarySchemes[0]!;

export function colorSchemeByName(id: string): LibraryScheme | null {
  return librarySchemes.find((scheme) => scheme.id === id) ?? null;
}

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

export function buildLibraryScheme(scheme: LibraryScheme, brightness: Brightness): ColorScheme {
  const seed = Hct.fromInt((0xff000000 | Number.parseInt(scheme.seed.slice(1), 16)) >>> 0);
  const chroma = scheme.chroma ?? Math.max(48, seed.chroma);
  const palettes: Record<PaletteName, TonalPalette> = {
    primary: TonalPalette.fromHueAndChroma(seed.hue, chroma),
    secondary: TonalPalette.fromHueAndChroma(seed.hue, chroma / 3),
    tertiary: TonalPalette.fromHueAndChroma(seed.hue + 60, chroma / 2),
    error: TonalPalette.fromHueAndChroma(25, 84),
    neutral: TonalPalette.fromHueAndChroma(seed.hue, Math.min(chroma / 8, 6)),
    variant: TonalPalette.fromHueAndChroma(seed.hue, Math.min(chroma / 6, 8)),
  };
  const colors = Object.entries(tones).map(([role, [palette, dark, light]]) => {
    const value = palettes[palette].tone(brightness === "dark" ? dark : light) & 0xffffff;
    return [role, `#${value.toString(16).padStart(6, "0").toUpperCase()}`];
  });
  return { brightness, ...(Object.fromEntries(colors) as Record<ColorRole, string>) };
}
