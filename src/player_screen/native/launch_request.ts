/*
 * Builds the description with which the native player is opened, from a data source and the values
 * of the caller. What belongs to the medium, such as headers, protection and subtitles, is read
 * from the source, while scale and volume come from the application's state. Callers ask
 * `canPlayNatively` beforehand, because building a request checks nothing by itself.
 */
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import type { TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { findOrNull } from "../../services/registry.ts";
import { fileAddress } from "../../shared/file_address.ts";
import type {
  NativeBufferConfig,
  NativePlayerLaunch,
  NativeSubtitleEntry,
  RememberedSource,
} from "../../shared/native_player.ts";

/** What opens the native player. `launchRequestToMap` gives its form on the channel. */
export type NativePlayerLaunchRequest = Readonly<NativePlayerLaunch>;

/**
 * Used when the caller names no buffer. The byte limit is 128 × 1024 × 1024.
 */
const defaultBuffer: NativeBufferConfig = {
  minBufferMs: 25_000,
  maxBufferMs: 60_000,
  bufferForPlaybackMs: 1500,
  bufferForPlaybackAfterRebufferMs: 4000,
  maxBufferBytes: 134_217_728,
};

/**
 * Worked out or fixed in `buildLaunchRequest`, so the type keeps callers from passing them.
 */
type Derived =
  "memory" | "headers" | "formatHint" | "skipSsl" | "hasSources" | "drmLicenseUrl" | "drmHeaders" | "adopt" | "quality";
/**
 * These have no default and must come from the caller.
 */
type Required =
  "accent" | "background" | "startPositionMs" | "subtitleColor" | "subtitleSize" | "title" | "translateLanguages";

export type LaunchValues = Pick<NativePlayerLaunchRequest, Required> &
  Partial<Omit<NativePlayerLaunchRequest, Required | Derived | "subtitles" | "scale" | "volumeBoost">> & {
    /**
     * Added after the subtitles of the source, not in their place.
     */
    readonly extraSubtitles?: readonly NativeSubtitleEntry[];
  };

export function buildLaunchRequest(source: TarvixDataSource, values: LaunchValues): NativePlayerLaunchRequest {
  const state = findOrNull("appStateController");
  const { sources = [], extraSubtitles = [] } = values;
  // A single source leaves nothing to choose, so the list is then sent empty: one entry gives
  // false and [], two give true and both.
  const hasSources = sources.length > 1;
  return {
    uri: values.uri ?? mediaUri(source),
    title: values.title,
    subtitle: values.subtitle ?? null,
    headers: Object.fromEntries(source.headers ?? []),
    formatHint: source.videoFormat === "hls" || source.videoFormat === "dash" ? source.videoFormat : null,
    startPositionMs: Math.trunc(values.startPositionMs),
    skipSsl: source.skipSsl ?? false,
    buffer: values.buffer ?? defaultBuffer,
    subtitles: [...(source.subtitles ?? []).flatMap(subtitleEntry), ...extraSubtitles],
    accent: values.accent,
    hasSources,
    hasEpisodes: values.hasEpisodes ?? false,
    hasPreviousEpisode: values.hasPreviousEpisode ?? false,
    hasNextEpisode: values.hasNextEpisode ?? false,
    sources: hasSources ? sources : [],
    currentSource: values.currentSource ?? -1,
    managed: values.managed ?? false,
    subtitleSize: values.subtitleSize,
    subtitleColor: values.subtitleColor,
    translateLanguages: values.translateLanguages,
    torrent: values.torrent ?? false,
    hasTorrentFiles: values.hasTorrentFiles ?? false,
    artwork: values.artwork ?? null,
    background: values.background,
    drmLicenseUrl: source.drmConfiguration?.licenseUrl ?? null,
    drmHeaders: Object.fromEntries(source.drmConfiguration?.headers ?? []),
    scale: state?.defaultVideoScale.value ?? "fit",
    volumeBoost: state?.defaultVolumeBoost.value ?? 1,
    quality: source.qualityFirst,
    preferredAudioLanguages: values.preferredAudioLanguages ?? [],
    rememberAudio: values.rememberAudio ?? source.rememberAudio,
    embeddedSubtitles: values.embeddedSubtitles ?? true,
    adopt: false,
    memory: rememberedSource(source),
  };
}

/**
 * Picks out the six fields that identify a source in memory, so headers, bytes and the rest stay
 * out. `rememberAudio` here is the source's own, even where the caller's value overrides it in the
 * request.
 */
function rememberedSource(source: TarvixDataSource): RememberedSource {
  const { type, url, liveStream, memoryKey, titleKey, rememberAudio } = source;
  return { type, url, liveStream, memoryKey, titleKey, rememberAudio };
}

/**
 * The copy is shallow: lists and nested objects are shared with the request.
 */
export function launchRequestToMap(request: NativePlayerLaunchRequest): NativePlayerLaunch {
  return { ...request };
}

/** Whether the native player can take a medium by itself. */
export function canPlayNatively({ type, url, drmConfiguration }: TarvixDataSource): boolean {
  // Protection without a licence address can't be unlocked; a source without any protection passes
  // on.
  if (drmConfiguration && !drmConfiguration.licenseUrl.trim()) return false;
  return url.trim() !== "" && (type === "file" || type === "network");
}

/**
 * Marks an address that is already complete and must not be turned into a file address again.
 */
const hasKnownScheme = /^(content|file|https?):\/\//i;

function mediaUri({ type, url }: TarvixDataSource): string {
  const address = url.trim();
  return type === "network" || hasKnownScheme.test(address) ? address : fileAddress(address);
}

/**
 * Gives a list of one or none, so that `flatMap` drops the unusable ones.
 */
function subtitleEntry({
  type,
  urls,
  language,
  name,
  selectedByDefault,
}: TarvixSubtitlesSource): NativeSubtitleEntry[] {
  // The first address that isn't blank is taken and the others are ignored.
  const url = urls?.map((other) => other.trim()).find(Boolean);
  // The address of one in memory may also be none
  const isUsable =
    type === "file" ||
    type === "network" ||
    (type === "memory" && /^((content|file):\/)?\/|^[a-z]:[\\/]/i.test(url ?? ""));
  if (!url || !isUsable) return [];
  // A bare path becomes a file address; one with a scheme is kept.
  const uri = type !== "network" && !url.includes("://") ? fileAddress(url) : url;
  return [{ uri, language, label: name, mimeType: null, selectedByDefault }];
}
