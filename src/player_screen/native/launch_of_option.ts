/*
 * Gathers what the full-screen player needs to open with an option whose data source was built
 * beforehand. One function supplies the values that don't depend on the medium, the other adds the
 * title, the list of sources and the option's own traits. Both read the application's state when
 * called, so a request reflects the settings of that moment.
 */
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { isTorrentSource, sourceDisplayLabel } from "../../content_engine/options/option_facts.ts";
import { loadSubtitleStyle } from "../../player_kit/memory/subtitle_style.ts";
import { effectiveBuffering, type TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { translateLanguages } from "../../player_kit/subtitles/translation/translation_languages.ts";
import { find } from "../../services/registry.ts";
import { episodeShortLabel } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { accentGradient, argbOf } from "../../ui_kit/index.ts";
import { buildLaunchRequest, type LaunchValues, type NativePlayerLaunchRequest } from "./launch_request.ts";
import { requestPlaybackNotificationPermission } from "./notification_permission.ts";

/** What the player is told whatever it plays. */
export async function commonLaunchValues() {
  const state = find("appStateController");
  // Playing in the background is never offered on a TV, whatever the setting says.
  const background = !state.isTv && state.backgroundAudio.peek();
  // Asked only when playback may go on in the background. The call isn't awaited, so the launch
  // doesn't wait for an answer.
  if (background) requestPlaybackNotificationPermission();
  const { fontSize, fontColor } = await loadSubtitleStyle();
  return {
    accent: accentGradient().map(argbOf),
    background,
    subtitleSize: fontSize,
    subtitleColor: fontColor,
    translateLanguages: translateLanguages(),
  };
}

/** What opens the full-screen player with one of the title's options. */
export async function launchOfOption(
  option: InfoMedia,
  source: TarvixDataSource,
  item: ItemBox | null,
  more: Partial<LaunchValues> & Pick<LaunchValues, "startPositionMs">,
): Promise<NativePlayerLaunchRequest> {
  const { options, selectedIndex } = find("mediaOptionsController");
  // Later entries win: `more` can replace anything above it, including the common values. An empty
  // item title counts as missing, hence `||`, and the option's title is used. The position in
  // `sources` is what `currentSource` points to, so both come from the same controller.
  return buildLaunchRequest(source, {
    ...(await commonLaunchValues()),
    title: item?.title || option.title,
    subtitle: episodeShortLabel(item),
    sources: options.peek().map(sourceDisplayLabel),
    currentSource: selectedIndex,
    managed: true,
    hasEpisodes: item?.type === "episode",
    buffer: effectiveBuffering(source),
    torrent: isTorrentSource(option),
    artwork: option.image,
    preferredAudioLanguages: [...(option.preferredAudioLanguages ?? [])],
    embeddedSubtitles: option.embeddedSubtitles ?? true,
    ...more,
  });
}
