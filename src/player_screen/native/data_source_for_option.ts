import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { ProbedManifest } from "../../content_engine/sources/media_probe.ts";
import { platform } from "../../platform/index.ts";
import { bufferingFromMediaOption } from "../../player_kit/sources/buffering.ts";
import type { TarvixQualityFirst } from "../../player_kit/sources/data_source.ts";
import { createDataSource, sourceIdentity, type TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { seriesKeyOfName } from "../../player_kit/sources/episode_names.ts";
import { subtitleSourcesFromMaps, type TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { defaultTorrentOptions } from "../../player_kit/sources/torrent_options.ts";
import { find, findOrNull } from "../../services/registry.ts";
import type { RememberedSource } from "../../shared/native_player.ts";

export interface DataSourceOptions {
  readonly isTv: boolean;
  readonly qualityFirst: TarvixQualityFirst;
  /** The files that were chosen in torrents, by the torrent's address. */
  readonly fileIndexByUrl?: ReadonlyMap<string, number>;
  /** Answers the path of the file that it wrote. */
  readonly writeTempFile: (bytes: Uint8Array, extension: string | null) => Promise<string>;
  readonly extraSubtitles?: readonly TarvixSubtitlesSource[];
  /** Names the film or series; default: the series that an episode's name tells. */
  readonly titleKey?: string | null;
  /** The source's own, when it was read already. */
  readonly manifest?: ProbedManifest | null;
}

/** What is remembered of an option belongs to its source, and in a torrent to each file by itself. */
export function memoryOfOption(
  { sourceType, url, title, rememberAudio, memoryKey }: InfoMedia,
  fileIndexByUrl?: ReadonlyMap<string, number>,
): RememberedSource {
  const source = { type: sourceType ?? "network", url: url ?? "" } as const;
  const fileIndex = fileIndexByUrl?.get(source.url) ?? -1;
  return {
    ...source,
    liveStream: false,
    memoryKey: fileIndex < 0 ? memoryKey : `${memoryKey ?? sourceIdentity(source)}:file:${fileIndex}`,
    titleKey: seriesKeyOfName(title),
    rememberAudio: rememberAudio ?? false,
  };
}

/** What the players take, from a way to play a title. Fails when the file that the option carries can't be written. */
export async function dataSourceForOption(option: InfoMedia, options: DataSourceOptions): Promise<TarvixDataSource> {
  const { isTv, qualityFirst, fileIndexByUrl, writeTempFile, extraSubtitles = [], titleKey, manifest } = options;
  const volumeBoost = findOrNull("appStateController")?.defaultVolumeBoost.value ?? 1;
  const memory = memoryOfOption(option, fileIndexByUrl);
  const { type, url: address } = memory;
  // Such an option carries the medium itself in the place of its address
  const content = type === "memory" || type === "file" ? new TextEncoder().encode(address.trim()) : null;
  const fileIndex = fileIndexByUrl?.get(address) ?? -1;
  return createDataSource({
    ...memory,
    url: type === "file" ? await writeTempFile(content!, option.videoExtension) : address,
    bytes: type === "memory" ? content : null,
    notificationConfiguration: {
      showNotification: !isTv,
      title: option.title,
      imageUrl: isTv ? null : option.image,
      activityName: "MainActivity",
    },
    bufferingConfiguration: bufferingFromMediaOption(option.buffer, isTv),
    subtitles: [...subtitleSourcesFromMaps(option.subtitles, option.headers), ...extraSubtitles],
    drmConfiguration: option.drmLicenseUrl
      ? { drmType: "widevine", licenseUrl: option.drmLicenseUrl, headers: option.drmHeaders }
      : null,
    headers: option.headers,
    skipSsl: option.skipSsl,
    qualityFirst,
    videoFormat: option.videoFormat,
    videoExtension: option.videoExtension,
    volumeBoost: volumeBoost > 1 ? { gain: volumeBoost } : null,
    torrentConfiguration: {
      ...defaultTorrentOptions,
      fileIndex,
      metadataTimeout: 0,
      openingTimeout: 0,
    },
    manifestContent: manifest?.text ?? null,
    manifestUrl: manifest?.url ?? null,
    titleKey: titleKey ?? memory.titleKey,
  });
}

/** Each file takes the place of the last one of its kind. */
export async function writeOptionFile(bytes: Uint8Array, extension: string | null): Promise<string> {
  const folder = `${find("appStateController").documentsDirectory}/Lumora`;
  // The extension comes from outside and must not lead out of the folder
  const ending = /^[a-z0-9]+$/i.test(extension ?? "") ? extension : "temp";
  const path = `${folder}/_tempFile.${ending}`;
  const { files } = platform();
  await files.createFolder(folder);
  await files.write(path, bytes);
  return path;
}
