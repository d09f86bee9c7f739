import { loadPlaybackProgress } from "../../../player_kit/memory/playback_progress.ts";
import { resumePosition, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { parseMediaSource } from "../../../player_kit/sources/parse_media_source.ts";
import { isLocalMediaPath } from "../../../player_kit/sources/source_kinds.ts";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { checkTypedFile, completeAddress } from "../../../player_kit/sources/typed_place.ts";
import { discoverSubtitlesBesideFile } from "../../../player_kit/subtitles/discover_subtitles.ts";
import { nameInAddress, webAddress } from "../../../shared/web_address.ts";
import { pick, reasonText, showSnackBar } from "../../../ui_kit/index.ts";
import { defaultPlayerConfiguration, type TarvixConfiguration } from "../../configuration/player_configuration.ts";
import { type TarvixTranslations, translationsForLocale } from "../../configuration/translations.ts";
import { TarvixController } from "../../controller/tarvix_controller.ts";

/** What was typed or picked, and what is to happen with it. */
export interface OpenMediaEntry {
  /** An address, a magnet link or a path. */
  readonly input: string;
  readonly action: "play" | "cast" | "download";
  readonly name: string | null;
  /** The content of a picked .torrent file. */
  readonly torrentBytes: Uint8Array | null;
  readonly subtitles: readonly TarvixSubtitlesSource[];
}

export interface OpenMediaQuestion {
  readonly isOverFilm: boolean;
  readonly translations: TarvixTranslations;
  readonly offersDownload: boolean;
  /** Null: casting isn't offered. */
  readonly castReceiverName: string | null;
}

/** The screens that the prompt needs. */
export interface OpenMediaScreens {
  /** Null: cancelled. */
  showOpenMediaDialog(question: OpenMediaQuestion): Promise<OpenMediaEntry | null>;
  /** Takes the controller over, and disposes of it when it is closed. Needed where no controller is given. */
  showPlayerPage?(controller: TarvixController, title: string): void;
}

type MediaHandler = (source: TarvixDataSource, title: string) => unknown;

export interface OpenMediaOptions {
  readonly screens: OpenMediaScreens;
  /** Ends when the view that asks goes away. */
  readonly signal: AbortSignal;
  /** Plays what is opened; without one, a new player does. */
  readonly controller?: TarvixController | null;
  /** Of a new player. */
  readonly configuration?: TarvixConfiguration;
  readonly onDownload?: MediaHandler;
  readonly onCast?: MediaHandler;
  readonly castReceiverName?: string | null;
  /** Asked before a new player is opened; true: it plays already. */
  readonly onPlay?: (source: TarvixDataSource, title: string) => Promise<boolean>;
  /** Knows better than the address what to play; null: it doesn't. */
  readonly resolveSource?: (input: string) => Promise<TarvixDataSource | null>;
}

/** Lets the user open any medium. Answers the controller that plays it; null when none does. */
export async function promptAndOpenMedia(options: OpenMediaOptions): Promise<TarvixController | null> {
  const { controller = null, screens, signal, onDownload, onCast, castReceiverName = null } = options;
  const translations = controller?.state.translations.peek() ?? translationsForLocale(pick("es", "en"));
  const ask = () =>
    screens.showOpenMediaDialog({
      isOverFilm: controller !== null,
      translations,
      offersDownload: onDownload !== undefined,
      castReceiverName: onCast ? castReceiverName : null,
    });
  const entry = await (controller ? controller.holdControlsDuring(ask) : ask());
  if (!entry || signal.aborted) return null;
  try {
    return await openEntry({ ...entry, input: completeAddress(entry.input) }, translations, options);
  } catch (error) {
    if (!signal.aborted) showSnackBar({ text: `${translations.playbackErrorText}: ${reasonText(error)}` });
    return null;
  }
}

async function openEntry(
  entry: OpenMediaEntry,
  { browseText }: TarvixTranslations,
  options: OpenMediaOptions,
): Promise<TarvixController | null> {
  const { controller, onCast, onDownload, onPlay, screens, signal } = options;
  const resolved = await resolve(entry, options);
  const parsed = resolved ?? (await parse(entry, controller ?? null));
  if (!entry.name && !/^(magnet|https?):/i.test(parsed.url)) await checkTypedFile(parsed.url, browseText);
  const source = await withSubtitles(parsed, entry);
  const resolvedTitle = resolved?.notificationConfiguration.title?.trim() || null;
  const label = mediaEntryLabel(entry);
  if (entry.action === "cast" && onCast) {
    await onCast(source, label);
    return null;
  }
  if (entry.action === "download" && onDownload) {
    await onDownload(source, label);
    return null;
  }
  if (controller) {
    const title = resolvedTitle ?? label;
    const saved = await loadPlaybackProgress(source);
    controller.showTitle(title);
    await controller.setupDataSource(
      { ...source, notificationConfiguration: { ...source.notificationConfiguration, title, imageUrl: null } },
      { startPosition: saved && resumePosition(saved.position) },
    );
    await controller.play();
    return controller;
  }
  if (await onPlay?.(source, resolvedTitle ?? label)) return null;
  if (signal.aborted || !screens.showPlayerPage) return null;
  const configuration = { ...(options.configuration ?? defaultPlayerConfiguration), autoPlay: true };
  const created = new TarvixController(configuration, source);
  screens.showPlayerPage(created, resolvedTitle ?? entry.name ?? entry.input);
  return created;
}

async function resolve({ input, name, torrentBytes }: OpenMediaEntry, { resolveSource }: OpenMediaOptions) {
  if (!resolveSource || name || torrentBytes?.length) return null;
  return resolveSource(input.trim()).catch(() => null);
}

function parse({ input, name, torrentBytes }: OpenMediaEntry, controller: TarvixController | null) {
  return parseMediaSource(input, {
    name,
    torrentBytes,
    buffering: controller?.state.dataSource.peek()?.bufferingConfiguration ?? null,
    template: controller?.templateSource ?? null,
  });
}

/** Those that were picked with it, else those that lie beside the file. */
async function withSubtitles(
  source: TarvixDataSource,
  { input, subtitles }: OpenMediaEntry,
): Promise<TarvixDataSource> {
  const isLocal = subtitles.length === 0 && isLocalMediaPath(input);
  const added = isLocal ? await discoverSubtitlesBesideFile(input.trim()) : subtitles;
  return added.length === 0 ? source : { ...source, subtitles: [...(source.subtitles ?? []), ...added] };
}

/** What to call it where it has no title. */
export function mediaEntryLabel({ input, name }: Pick<OpenMediaEntry, "input" | "name">): string {
  const link = URL.parse(input.trim());
  return (
    name?.trim() ||
    (link?.protocol === "magnet:" && link.searchParams.get("dn")?.trim()) ||
    nameInAddress(webAddress(input.trim())) ||
    input.split(/[\\/]/).findLast((part) => part !== "") ||
    input
  );
}
