import type { InfoMedia } from "../content_engine/options/info_media.ts";
import { isTorrentSource } from "../content_engine/options/option_facts.ts";
import { platform } from "../platform/index.ts";
import type { TarvixDataSource } from "../player/sources/data_source.ts";
import { find } from "../services/registry.ts";
import { errorText, log } from "../shared/log.ts";
import { accentGradient, argbOf, pick } from "../ui_kit/index.ts";
import { dataSourceForOption, writeOptionFile } from "./native/data_source_for_option.ts";
import {
  buildLaunchRequest,
  canPlayNatively,
  type LaunchValues,
  type NativePlayerLaunchRequest,
} from "./native/launch_request.ts";

const sizeKey = "tarvix5.subtitles.font_size";
const colorKey = "tarvix5.subtitles.font_color";

/** The message is for the viewer. */
export class UnplayableOption extends Error {}

/** What opens the native player with a way to play a title. Fails with an `UnplayableOption`. */
export async function launchOfOption(
  option: InfoMedia,
  more: Partial<LaunchValues> & Pick<LaunchValues, "title" | "startPositionMs">,
): Promise<NativePlayerLaunchRequest> {
  const state = find("appStateController");
  const { preferences } = platform();
  const source = await dataSourceForOption(option, {
    isTv: state.isTv,
    qualityFirst: state.forcedQuality.value,
    writeTempFile: writeOptionFile,
  });
  const isTorrent = isTorrentSource(option);
  if (!isTorrent && !canPlayNatively(source)) throw new UnplayableOption(unplayableText());
  return buildLaunchRequest(source, {
    accent: accentGradient().map(argbOf),
    background: !state.isTv && state.backgroundAudio.value,
    subtitleSize: await preferences.getDouble(sizeKey),
    subtitleColor: await preferences.getInt(colorKey),
    // Nobody translates yet
    translateLanguages: [],
    buffer: source.bufferingConfiguration,
    managed: true,
    artwork: option.image,
    preferredAudioLanguages: [...(option.preferredAudioLanguages ?? [])],
    rememberAudio: option.rememberAudio ?? false,
    embeddedSubtitles: option.embeddedSubtitles ?? true,
    ...(isTorrent && { torrent: true, uri: await streamOf(source, more.startPositionMs) }),
    ...more,
  });
}

/** The local address of a torrent. */
async function streamOf({ url, torrentConfiguration }: TarvixDataSource, position: number): Promise<string> {
  try {
    return await find("nativeTorrentEngine").startTorrentStream(url, torrentConfiguration, { position });
  } catch (error) {
    log(`The torrent can't be streamed: ${errorText(error)}`);
    throw new UnplayableOption(pick("Este torrent no se puede reproducir.", "This torrent can't be played."));
  }
}

export function unplayableText(): string {
  return pick(
    "No fue posible cargar el video. Intenta con otra opción.",
    "The video could not be loaded. Try another option.",
  );
}

/** For the next launch. */
export function saveSubtitleStyle({ size, color }: { readonly size: number; readonly color: number | null }): void {
  const { preferences } = platform();
  void preferences.setDouble(sizeKey, size);
  if (color !== null) void preferences.setInt(colorKey, color);
}
