/*
 * Builds the application's own looks once, when the module loads. One look brings two finished
 * schemes; the others start as short rows of seed colours, which the two scheme builders expand
 * into a dark and a light scheme. The finished list is also what a lookup by id searches, so a
 * caller gets the very objects that the list holds and may compare them by identity. The ids must
 * stay as they are, since a stored choice is found again through them.
 */
import type { ColorScheme } from "./color_scheme.ts";
import { buildDarkPresetScheme, buildLightPresetScheme, type DarkSeeds, type LightSeeds } from "./derived_schemes.ts";
import { marqueeDark, marqueeLight } from "./marquee.ts";

/** One of the application's own looks; compared by identity. */
export interface ThemePreset {
  /** Stable; this is what is stored. */
  readonly id: string;
  /**
   * Also the key by which lookName finds the translation. A name changed here without its entry
   * there is shown untranslated in both languages.
   */
  readonly displayName: string;
  readonly darkScheme: ColorScheme;
  readonly lightScheme: ColorScheme;
}

/**
 * Stands outside the rows because its schemes come ready made instead of being derived from seeds.
 * ThemeService starts with it and falls back to it.
 */
export const marquee: ThemePreset = {
  id: "marquee",
  displayName: "Marquee",
  darkScheme: marqueeDark,
  lightScheme: marqueeLight,
};

/**
 * Position alone tells the values apart: six seeds for the dark scheme, then five for the light
 * one. The two lists don't run in parallel, so a colour can't be moved from one to the other by
 * its index.
 */
const derived: readonly [id: string, displayName: string, dark: DarkSeeds, light: LightSeeds][] = [
  [
    "neon",
    "Neon",
    ["#A78BFA", "#0A0A16", "#3B2F8F", "#8B5CF6", "#22D3EE", "#FBBF24"],
    ["#7C4DEB", "#6D3BE0", "#0891B2", "#F7F5FF", "#B45309"],
  ],
  [
    "ultraviolet",
    "Ultravioleta",
    ["#B36BFF", "#1B0A5C", "#5B2BD6", "#7510C1", "#3FA9F5", "#FFB02E"],
    ["#7A1FD1", "#6A0DB5", "#1F6FD1", "#F7F2FF", "#B26A00"],
  ],
  [
    "sunset",
    "Sunset",
    ["#FF9248", "#140A08", "#6B3220", "#FF7A1A", "#FF3D81", "#FFD23F"],
    ["#F0670F", "#E8590C", "#D6246E", "#FFF8F2", "#9A6B00"],
  ],
  [
    "emerald",
    "Emerald",
    ["#34E8A0", "#06130F", "#1F6B50", "#10D98A", "#2DD4D4", "#FFC53D"],
    ["#0FB374", "#0A9F66", "#0E7C86", "#F3FFF9", "#B07200"],
  ],
  [
    "ocean",
    "Ocean",
    ["#60A5FA", "#060D1F", "#21458F", "#3B82F6", "#22D3EE", "#FF7A90"],
    ["#2F6FE4", "#1D5FD6", "#0E8FB0", "#F4F8FF", "#D63B5A"],
  ],
  [
    "crimson",
    "Crimson",
    ["#FF5260", "#0C0A0A", "#5A3A3E", "#EF2B3A", "#FFB020", "#B8C0CC"],
    ["#DD2230", "#D0101F", "#B87500", "#FFF6F6", "#5F6B7A"],
  ],
  [
    "rose",
    "Rosa",
    ["#FF94C8", "#16081A", "#6B2150", "#F43F8F", "#B794F6", "#FFB38A"],
    ["#E02B80", "#D01E72", "#7C4DC4", "#FFF5FA", "#B4501E"],
  ],
  [
    "gold",
    "Dorado",
    ["#FFCB47", "#0F0D05", "#5C4A12", "#F5B301", "#38BDF8", "#D4D8DE"],
    ["#C48A00", "#B07A00", "#0B7BB0", "#FFFAEB", "#5F6B7A"],
  ],
  [
    "graphite",
    "Grafito",
    ["#E9ECF1", "#0C0D10", "#3A3F4A", "#D7DBE2", "#6AA7FF", "#9AA3B2"],
    ["#4A5565", "#3B4452", "#1D5FD6", "#F5F6F8", "#6B7280"],
  ],
  [
    "halloween",
    "Halloween",
    ["#FFA033", "#0B0610", "#4A1D6B", "#F05A00", "#A855F7", "#84CC16"],
    ["#D9560F", "#C2410C", "#7E22CE", "#FFF7ED", "#4D7C0F"],
  ],
  [
    "muertos",
    "Día de Muertos",
    ["#FFC15E", "#120818", "#5B2A6E", "#FFA41B", "#E5309B", "#2DD4BF"],
    ["#D97800", "#C26A00", "#B4196F", "#FFF8EC", "#0F766E"],
  ],
  [
    "navidad",
    "Navidad",
    ["#FF4D5E", "#07110C", "#1F5A3A", "#E11D2E", "#22C55E", "#FFD54A"],
    ["#D62A3A", "#C81E2E", "#15803D", "#F6FBF7", "#B07A00"],
  ],
  [
    "nuevo_ano",
    "Año Nuevo",
    ["#F5D24A", "#070B1F", "#2B3A8F", "#E6B800", "#38BDF8", "#F472B6"],
    ["#B08400", "#9A7400", "#0B7BB0", "#F6F7FF", "#BE2F7E"],
  ],
  [
    "san_valentin",
    "San Valentín",
    ["#FF4D86", "#1A0610", "#7A1F3D", "#E0115F", "#FFB3C7", "#F5C26B"],
    ["#D81B60", "#C2185B", "#9C2A55", "#FFF1F4", "#A0661A"],
  ],
];

/** In the order in which they are offered. */
export const themePresets: readonly ThemePreset[] = [
  marquee,
  ...derived.map(([id, displayName, dark, light]) => ({
    id,
    displayName,
    darkScheme: buildDarkPresetScheme(dark),
    lightScheme: buildLightPresetScheme(light),
  })),
];

/**
 * Compares the whole id, without the "brand:" that ThemeService puts before it when storing. An id
 * that no preset has gives null, so the caller decides what takes its place.
 */
export function presetById(id: string): ThemePreset | null {
  return themePresets.find((preset) => preset.id === id) ?? null;
}
