import "./theme/base.css";

export { CastSkeletonRow } from "./cards/cast_skeleton_row.tsx";
export { MediaGrid, type MediaGridProps } from "./cards/media_grid.tsx";
export { MediaInfoRow } from "./cards/media_info_row.tsx";
export { MediaListCard, type MediaListCardProps } from "./cards/media_list_card.tsx";
export { openItem } from "./cards/open_item.ts";
export { PagedContent, type PagedContentOptions, type PagedState } from "./cards/paged_content.ts";
export { PosterCard, type PosterCardProps, PosterCardSkeleton } from "./cards/poster_card.tsx";
export { posterCardHeight, posterCardWidth, setPosterCardWidth } from "./cards/poster_size.ts";
export { RowPager } from "./cards/row_pager.tsx";
export { ActionButton } from "./controls/action_button.tsx";
export { ActionGroup } from "./controls/action_group.tsx";
export { BackButton } from "./controls/back_button.tsx";
export * from "./controls/focus_tile.tsx";
export * from "./controls/pill_button.tsx";
export * from "./controls/progress.tsx";
export { CheckOptionRow, RadioGroup, RadioOptionRow } from "./controls/radio.tsx";
export { RetryButton } from "./controls/retry_button.tsx";
export { RoundedCard } from "./controls/rounded_card.tsx";
export { Switch, SwitchMark } from "./controls/switch.tsx";
export { TabController, type TabListener } from "./controls/tab_controller.ts";
export { SeasonTabBar, TabBar, TabView } from "./controls/tabs.tsx";
export { TextField } from "./controls/text_field.tsx";
export { moveFocus, startArrowKeys } from "./focus/arrow_keys.ts";
export { leadFocusInto } from "./focus/first_focus.ts";
export { FocusNode, useFocusNode } from "./focus/focus_node.ts";
export { focusTopDialog, keepFocusInside } from "./focus/focus_scopes.ts";
export { boxOf, focusablesIn } from "./focus/focusables.ts";
export { type InputMode, inputMode, setInputMode } from "./focus/input_mode.ts";
export { arrowDirections, type Direction, nearestBox } from "./focus/nearest_box.ts";
export { scrollIntoMiddle, scrollSmoothly } from "./focus/scrolling.ts";
export * from "./icons.ts";
export { displayScale, displaySize, setDisplayLayout, shortestDisplaySide } from "./layout/display.ts";
export { EmptyState } from "./layout/empty_state.tsx";
export { ExpandingSection } from "./layout/expanding_section.tsx";
export { type KeepClearArea, KeepClearRegion, keepClearAreas, useKeepClear } from "./layout/keep_clear_region.tsx";
export { lazyView } from "./layout/lazy_view.tsx";
export { type CellLayout, LongList } from "./layout/long_list.tsx";
export { MaxWidthBox, MaxWidthCenter } from "./layout/max_width.tsx";
export { NestedScroll, NestedScrollController } from "./layout/nested_scroll.tsx";
export { PagePlace, useKeptScroll } from "./layout/page_place.tsx";
export { PageAppBar, PageScaffold } from "./layout/page_scaffold.tsx";
export { px } from "./layout/pixels.ts";
export { PullToRefresh } from "./layout/pull_to_refresh.tsx";
export { ReadMoreText } from "./layout/read_more_text.tsx";
export { linesToDraw, useVisibleLines } from "./layout/visible_lines.ts";
export { type BottomSheetOptions, showBottomSheet } from "./overlays/bottom_sheet.tsx";
export { type ConfirmOptions, showConfirmDialog } from "./overlays/confirm_dialog.tsx";
export { type DialogOptions, showDialog } from "./overlays/dialog.tsx";
export { DropDown, MenuButton, type MenuEntry, showMenu } from "./overlays/menu.tsx";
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
export { showAbovePage } from "./overlays/top_layer.ts";
export { createAppHttpClient } from "./pictures/app_http_client.ts";
export { AppImage, type AppImageProps, pictureSide } from "./pictures/app_image.tsx";
export { countryFlag } from "./pictures/country_flag.tsx";
export { type ImageSource, NativeImageRequester } from "./pictures/native_image_requester.ts";
export { filmStill, pictureCache } from "./pictures/picture_cache.ts";
export { type PictureAddress, titlePicture } from "./pictures/title_picture.ts";
export * from "./settings/settings_rows.tsx";
export { SettingsSection } from "./settings/settings_section.tsx";
export { cssColor } from "./subtitles/css_color.ts";
export { SubtitleLayer } from "./subtitles/subtitle_layer.tsx";
export { type SubtitleStyle, standardStyle } from "./subtitles/subtitle_style.ts";
export * from "./texts/app_localizations.ts";
export { type DatePattern, formatDate } from "./texts/dates.ts";
export { ExplainedError, reasonText } from "./texts/reason_text.ts";
export { noEpisodesText, seasonName } from "./texts/season_texts.ts";
export type { AppTheme, ThemePair } from "./theme/app_theme.ts";
export { buildPresetTheme } from "./theme/app_theme.ts";
export { argbOf } from "./theme/color.ts";
export type { ColorRole, ColorScheme } from "./theme/color_scheme.ts";
export { accentGradient, currentColorScheme } from "./theme/current_scheme.ts";
export { type Gradient, gradientStyle, themeGradient } from "./theme/gradient.ts";
export { colorSchemeByName, type LibraryScheme, librarySchemes } from "./theme/library_schemes.ts";
export { marquee, presetById, type ThemePreset, themePresets } from "./theme/presets.ts";
export { followAppearance, showStandaloneTheme } from "./theme/show_theme.ts";
export * from "./theme/theme_choices.ts";
export { ThemeService } from "./theme/theme_service.ts";
