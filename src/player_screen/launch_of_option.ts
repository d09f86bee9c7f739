/*
 * Turns a chosen option into the request that opens the native player, in steps that can each
 * refuse it. Torrents are turned away first, then a data source is built and checked, and only
 * then are the subtitle style and the application's settings added. Refusals are thrown with a
 * text in the viewer's language.
 */
import type { InfoMedia } from "../content_engine/options/info_media.ts";
import { isTorrentSource } from "../content_engine/options/option_facts.ts";
import { loadSubtitleStyle } from "../player/memory/subtitle_style.ts";
import { find } from "../services/registry.ts";
import { accentGradient, argbOf, pick } from "../ui_kit/index.ts";
import { dataSourceForOption, writeOptionFile } from "./native/data_source_for_option.ts";
import {
  buildLaunchRequest,
  canPlayNatively,
  type LaunchValues,
  type NativePlayerLaunchRequest,
} from "./native/launch_request.ts";
import { translateLanguages } from "./native/translate_languages.ts";

/** The message is for the viewer. */
export class UnplayableOption extends Error {}

/** What opens the native player with a way to play a title. Fails with an `UnplayableOption`. */
export async function launchOfOption(
  option: InfoMedia,
  more: Partial<LaunchValues> & Pick<LaunchValues, "title" | "startPositionMs">,
): Promise<NativePlayerLaunchRequest> {
  // Comes before the source is built, so a torrent gets its own message and no temporary file is
  // written for it.
  if (isTorrentSource(option)) {
    throw new UnplayableOption(pick("Los torrents todavía no se pueden reproducir.", "Torrents can't be played yet."));
  }
  const state = find("appStateController");
  const source = await dataSourceForOption(option, {
    isTv: state.isTv,
    qualityFirst: state.forcedQuality.value,
    writeTempFile: writeOptionFile,
  });
  // Refuses a source with a blank address, a type other than file or network, or protection
  // without a licence address.
  if (!canPlayNatively(source)) throw new UnplayableOption(unplayableText());
  const { fontSize, fontColor } = await loadSubtitleStyle();
  // `more` is spread last, so its values win over those set here; title and start position come
  // from it alone.
  return buildLaunchRequest(source, {
    accent: accentGradient().map(argbOf),
    background: !state.isTv && state.backgroundAudio.value,
    subtitleSize: fontSize,
    subtitleColor: fontColor,
    translateLanguages,
    buffer: source.bufferingConfiguration,
    managed: true,
    artwork: option.image,
    preferredAudioLanguages: [...(option.preferredAudioLanguages ?? [])],
    rememberAudio: option.rememberAudio ?? false,
    embeddedSubtitles: option.embeddedSubtitles ?? true,
    ...more,
  });
}

export function unplayableText(): string {
  return pick(
    "No fue posible cargar el video. Intenta con otra opción.",
    "The video could not be loaded. Try another option.",
  );
}
