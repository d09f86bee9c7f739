import { findOrNull } from "../../services/registry.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { errorText, log } from "../../shared/log.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import {
  type LastSubtitleChoice,
  readLastSubtitleChoice,
  saveLastSubtitleChoice,
} from "../memory/last_subtitle_choice.ts";
import {
  loadSubtitleSelection,
  type SavedSubtitleSelection,
  saveSubtitleSelection,
  textToCopy,
} from "../memory/subtitle_selection.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { readSubtitleFile } from "../subtitles/read_subtitle_file.ts";
import { closestTrack, type KnownTrack } from "./closest_track.ts";
import { isMarkedForced } from "./track_labels.ts";

/** What the viewer chose for a film, and last for any film. */
export class RememberedSubtitle {
  readonly #ofFilm: SavedSubtitleSelection | null;
  readonly #last: LastSubtitleChoice | null;

  private constructor(ofFilm: SavedSubtitleSelection | null, last: LastSubtitleChoice | null) {
    this.#ofFilm = ofFilm;
    this.#last = last;
  }

  static async of(source: RememberedSource): Promise<RememberedSubtitle> {
    const [ofFilm, last] = await Promise.all([loadSubtitleSelection(source), readLastSubtitleChoice()]);
    return new RememberedSubtitle(ofFilm && (await withText(ofFilm)), last);
  }

  get isOfFilm(): boolean {
    return this.#ofFilm !== null;
  }

  /**
   * The one to show, which may be a translation that isn't on offer yet; undefined when none of them will do. Those named
   * like other videos never do, but for the very one that was chosen for this film.
   * `areAllKnown`: what was chosen for this film won't come any more, so that another may stand for it.
   */
  find(offered: readonly TarvixSubtitlesSource[], areAllKnown: boolean): TarvixSubtitlesSource | undefined {
    const own = offered.filter(({ isOfOtherVideo }) => !isOfOtherVideo);
    const ofFilm = this.#ofFilm && (findSame(this.#ofFilm, offered) ?? findChosen(this.#ofFilm, own));
    if (ofFilm || (this.isOfFilm && !areAllKnown)) return ofFilm ?? undefined;
    return this.#last ? closestSubtitle(own, this.#last) : undefined;
  }
}

/** As the viewer's choice for a film, and for others. Never fails. */
export function rememberSubtitle(source: RememberedSource, chosen: TarvixSubtitlesSource): void {
  const text = textToCopy(chosen);
  const copy = text === null ? null : findOrNull("activeTranslationCache")?.keepCopy(text);
  saveSubtitleSelection(source, chosen, copy).catch((error) =>
    log(`Unable to persist subtitle selection: ${errorText(error)}`),
  );
  const { type, name, language, forced } = chosen;
  // The last choice has no mark of its own for it
  const label = name && forced && !isMarkedForced(name) ? `${name} (forced)` : name;
  saveLastSubtitleChoice(type === "none" ? null : label, language).catch((error) =>
    log(`Unable to persist subtitle label: ${errorText(error)}`),
  );
}

export function closestSubtitle(
  offered: readonly TarvixSubtitlesSource[],
  wanted: KnownTrack,
): TarvixSubtitlesSource | undefined {
  const tracks = offered.filter(({ type }) => type !== "none").map((source) => ({ ...knownTrackOf(source), source }));
  return closestTrack(tracks, wanted)?.source;
}

export function knownTrackOf({ name, language, forced, nativeTrackIndex }: TarvixSubtitlesSource): KnownTrack {
  return { label: name, language, forced, index: nativeTrackIndex };
}

/** The file itself, at the place where it lay. */
function findSame(
  { url }: SavedSubtitleSelection,
  offered: readonly TarvixSubtitlesSource[],
): TarvixSubtitlesSource | undefined {
  return offered.find(({ nativeTrackIndex, urls }) => nativeTrackIndex === null && isSamePlace(urls?.[0], url));
}

function findChosen(
  chosen: SavedSubtitleSelection,
  offered: readonly TarvixSubtitlesSource[],
): TarvixSubtitlesSource | undefined {
  const { disabled, name, index, sourceType, url, language, forced, content, codec } = chosen;
  if (disabled) return offered.find(({ type }) => type === "none") ?? createSubtitlesSource({ type: "none" });
  if (index !== null) {
    const tracks = offered.filter(({ nativeTrackIndex }) => nativeTrackIndex !== null);
    return closestSubtitle(tracks, { label: name, language, forced, index });
  }
  const external = offered.filter(({ nativeTrackIndex }) => nativeTrackIndex === null);
  const same = external.find(isNamed(name, url));
  if (same) return same;
  if (sourceType === "memory" && content) {
    return createSubtitlesSource({ type: "memory", name, urls: url ? [url] : null, content, language, forced, codec });
  }
  return closestSubtitle(offered, { label: name, language, forced });
}

/** One that lies elsewhere now is another one, whatever its name. */
function isNamed(name: string | null, url: string | null): (source: TarvixSubtitlesSource) => boolean {
  const wanted = name?.trim().toLowerCase();
  return (source) => !!wanted && source.name?.trim().toLowerCase() === wanted && !(url && source.urls?.[0]);
}

function isSamePlace(a: string | undefined, b: string | null): boolean {
  return !!a && !!b && pathOfFileAddress(a) === pathOfFileAddress(b);
}

/** What isn't in the list of a film's subtitles lies in a file of its own, or among the copies. */
async function withText(chosen: SavedSubtitleSelection): Promise<SavedSubtitleSelection> {
  const { sourceType, url, copy, content } = chosen;
  if (sourceType !== "memory" || content) return chosen;
  const reading = copy ? findOrNull("activeTranslationCache")?.readCopy(copy) : url && readSubtitleFile(url);
  return { ...chosen, content: (await Promise.resolve(reading).catch(() => null)) || null };
}
