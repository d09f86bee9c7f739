/** The colour roles of a theme, each "#RRGGBB". */
export const colorRoles = [
  "primary",
  "onPrimary",
  "primaryContainer",
  "onPrimaryContainer",
  "secondary",
  "onSecondary",
  "secondaryContainer",
  "onSecondaryContainer",
  "tertiary",
  "onTertiary",
  "tertiaryContainer",
  "onTertiaryContainer",
  "error",
  "onError",
  "errorContainer",
  "onErrorContainer",
  "surface",
  "onSurface",
  "surfaceContainerLowest",
  "surfaceContainerLow",
  "surfaceContainer",
  "surfaceContainerHigh",
  "surfaceContainerHighest",
  "onSurfaceVariant",
  "outline",
  "outlineVariant",
  "shadow",
  "scrim",
  "inverseSurface",
  "onInverseSurface",
  "inversePrimary",
  "surfaceTint",
] as const;

/**
 * Taken from the list, so a role added there is demanded by every full record of roles. The list's
 * order matters too: the stored library colours are cut apart by it.
 */
export type ColorRole = (typeof colorRoles)[number];
export type Brightness = "dark" | "light";
/**
 * Brightness stands outside `colorRoles`, so a walk through the roles meets only colours.
 */
export type ColorScheme = Readonly<Record<ColorRole, string>> & { readonly brightness: Brightness };
