import "./theme/base.css";

export * from "./controls/focus_tile.tsx";
export * from "./controls/pill_button.tsx";
export * from "./controls/progress.tsx";
export { moveFocus, startArrowKeys } from "./focus/arrow_keys.ts";
export { FocusNode, useFocusNode } from "./focus/focus_node.ts";
export { type InputMode, inputMode, setInputMode } from "./focus/input_mode.ts";
export { scrollIntoMiddle, scrollSmoothly } from "./focus/scrolling.ts";
export * from "./icons.ts";
export { px } from "./layout/pixels.ts";
export { type BottomSheetOptions, showBottomSheet } from "./overlays/bottom_sheet.tsx";
export { type DialogOptions, showDialog } from "./overlays/dialog.tsx";
export {
  hasSnackBarHost,
  hideSnackBar,
  type SnackBarHandle,
  type SnackBarOptions,
  showSnackBar,
  showToast,
} from "./overlays/messages.ts";
export { OverlayHost } from "./overlays/overlay_host.tsx";
export { type OverlayHandle, type OverlayKind, overlays } from "./overlays/overlay_stack.ts";
export * from "./texts/app_localizations.ts";
export { type DatePattern, formatDate } from "./texts/dates.ts";
export type { AppTheme, ThemePair } from "./theme/app_theme.ts";
export { buildPresetTheme } from "./theme/app_theme.ts";
export { argbOf } from "./theme/color.ts";
export type { ColorRole, ColorScheme } from "./theme/color_scheme.ts";
export { accentGradient, currentColorScheme } from "./theme/current_scheme.ts";
export { type Gradient, gradientStyle, themeGradient } from "./theme/gradient.ts";
export { colorSchemeByName, type LibraryScheme, librarySchemes } from "./theme/library_schemes.ts";
export { marquee, presetById, type ThemePreset, themePresets } from "./theme/presets.ts";
export { followAppearance } from "./theme/show_theme.ts";
export * from "./theme/theme_choices.ts";
export { ThemeService } from "./theme/theme_service.ts";
