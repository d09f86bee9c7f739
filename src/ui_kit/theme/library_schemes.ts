import { type Brightness, type ColorRole, type ColorScheme, colorRoles } from "./color_scheme.ts";
import libraryColors from "./library_colors.json" with { type: "json" };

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

/** For screens that show before, or in place of, the application with its own theme. */
const standaloneScheme: LibraryScheme = { id: "standalone", name: "", description: "", seed: "#7C3AED" };

/** Those whose colours lie ready. */
export const builtSchemes = [...librarySchemes, standaloneScheme];

/** In force when neither a preset nor a scheme was chosen. */
export const defaultLibraryScheme = librarySchemes[0]!;

export function colorSchemeByName(id: string): LibraryScheme | null {
  return librarySchemes.find((scheme) => scheme.id === id) ?? null;
}

/** The colours lie ready, one after the other in the order of the roles: working them out takes a large library. */
export function buildLibraryScheme({ id }: LibraryScheme, brightness: Brightness): ColorScheme {
  const digits = (libraryColors as Record<string, Record<Brightness, string>>)[id]![brightness];
  const colors = colorRoles.map((role, index) => [role, `#${digits.slice(index * 6, index * 6 + 6)}`]);
  return { brightness, ...(Object.fromEntries(colors) as Record<ColorRole, string>) };
}

export function buildStandaloneScheme(): ColorScheme {
  return buildLibraryScheme(standaloneScheme, "dark");
}
