/*
 * Brings back a subtitle choice once a film is opened. The selection stored for the film is looked
 * for among the sources on offer, then among the tracks that the engine reports; when neither has
 * it, the last choice for any film goes the same way. One shared check is asked again after the
 * waits in between, so that a new source or a new choice ends the work. What is restored here is
 * shown without being persisted.
 */
import { errorText, log } from "../../shared/log.ts";
import type { ControllerState } from "../controller/controller_state.ts";
import { type LastSubtitleChoice, readLastSubtitleChoice } from "../memory/last_subtitle_choice.ts";
import { loadSubtitleSelection, type SavedSubtitleSelection } from "../memory/subtitle_selection.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../subtitles/subtitle_source.ts";
import {
  type EmbeddedSubtitleTrack,
  parseEmbeddedSubtitleTracks,
  sourceFromEmbeddedTrack,
} from "./embedded_subtitles.ts";
import { askForTracks, attempts } from "./engine_tracks.ts";
import { addSubtitleSource, insertBeforeNone, setSubtitlesSource, subtitleChoice } from "./subtitle_choice.ts";
import { bestMatch, findEmbeddedTrack } from "./subtitle_matching.ts";

/** An engine finds the tracks of a medium only some time after it is open. */
const scheduleMs = [0, 250, 500, 1000, 2000, 2000, 2000];
/**
 * The first four entries, 0 to 1000. A last choice that no track answers is thus given up sooner
 * than the film's own, which goes through all seven.
 */
const lastChoiceScheduleMs = scheduleMs.slice(0, 4);

/**
 * Shows what the viewer chose for this film, else what answers the last choice for any film. Ends without effect when
 * another source is opened or the viewer chooses meanwhile. Never fails.
 */
export async function restoreSubtitleSelection(
  state: ControllerState,
  source: TarvixDataSource,
  generation: number,
): Promise<void> {
  // Made before the first await, so that a choice the viewer makes while the stored one loads
  // counts too.
  const isWanted = wantedUntilNextChoice(state, source, generation);
  try {
    const stored = await loadSubtitleSelection(source);
    if (!isWanted()) return;
    if (!stored) await restoreLastSubtitleChoice(state, isWanted);
    else if (!(await restoreOffered(state, stored, isWanted))) {
      // Serves only as the pattern to compare tracks with; it is neither offered nor shown.
      const wanted = createSubtitlesSource({
        type: "file",
        name: stored.name,
        nativeTrackIndex: stored.index,
        language: stored.language,
        forced: stored.forced,
      });
      const isFound = await restoreTrack(state, (tracks) => findEmbeddedTrack(tracks, wanted), isWanted, scheduleMs);
      // The search also gives false when it is no longer wanted. The fallback asks the check
      // itself before it shows anything, so this needs no test of its own.
      if (!isFound) await restoreLastSubtitleChoice(state, isWanted);
    }
  } catch (error) {
    log(`Subtitle restoration attempt failed: ${errorText(error)}`);
  }
}

/** For an engine that opens the film again. False: the track wasn't found. */
export function restoreEmbeddedSubtitleTrack(
  state: ControllerState,
  source: TarvixDataSource,
  wanted: TarvixSubtitlesSource,
  generation: number,
): Promise<boolean> {
  const isWanted = wantedUntilNextChoice(state, source, generation);
  return restoreTrack(state, (tracks) => findEmbeddedTrack(tracks, wanted), isWanted, scheduleMs);
}

/**
 * Remembers the choice at the time of the call and compares later ones with it by identity. It
 * must therefore be called before any wait during which the viewer could choose.
 */
function wantedUntilNextChoice(state: ControllerState, source: TarvixDataSource, generation: number): () => boolean {
  const choice = subtitleChoice(state);
  return () => state.isCurrent(generation) && state.dataSource.peek() === source && choice === subtitleChoice(state);
}

/** True: the choice was none, a translation, or one of the subtitles on offer. */
async function restoreOffered(
  state: ControllerState,
  stored: SavedSubtitleSelection,
  isWanted: () => boolean,
): Promise<boolean> {
  const { disabled, name, sourceType, url, language, forced, content, codec } = stored;
  const offered = state.subtitleSources.peek();
  // Counts as restored even when there is no such source on offer; otherwise the caller would go
  // on and turn on a track for a viewer who wanted none.
  if (disabled) {
    const none = offered.find(({ type }) => type === "none");
    if (none) await showInPlaceOfTrack(state, none, isWanted);
    return true;
  }
  // The text itself was stored, so the source is built and added anew instead of being looked for.
  // Without content the selection is searched by name below.
  if (sourceType === "memory" && content) {
    const urls = url === null ? null : [url];
    const translation = createSubtitlesSource({ type: "memory", name, urls, content, language, forced, codec });
    await showInPlaceOfTrack(state, addSubtitleSource(state, translation), isWanted);
    log(`Restored translated subtitle selection: ${name}`);
    return true;
  }
  const wantedName = name?.trim().toLowerCase();
  // The name has to agree, apart from case and outer blanks; without a stored name nothing
  // matches. The address only rules out: a stored "a" still takes a source that has none, but not
  // one with "b".
  const same = offered.find((source) => {
    const address = source.urls?.[0];
    const hasName = !!wantedName && source.name?.trim().toLowerCase() === wantedName;
    return isExternal(source) && hasName && (!url || !address || url === address);
  });
  if (!same) return false;
  await showInPlaceOfTrack(state, same, isWanted);
  return true;
}

async function restoreLastSubtitleChoice(state: ControllerState, isWanted: () => boolean): Promise<void> {
  const last = await readLastChoice();
  if (!last || !isWanted()) return;
  const external = state.subtitleSources.peek().filter(isExternal);
  // Sources outside the medium come first, as they are known already; the engine is asked only
  // when none of them matches.
  const match = bestMatch(last, external, ({ name }) => name ?? "");
  if (match) {
    await showInPlaceOfTrack(state, match, isWanted);
    log(`Restored subtitle from last selected label: ${match.name}`);
  } else {
    const choose = (tracks: readonly EmbeddedSubtitleTrack[]) => bestMatch(last, tracks, ({ label }) => label);
    await restoreTrack(state, choose, isWanted, lastChoiceScheduleMs);
  }
}

async function readLastChoice(): Promise<LastSubtitleChoice | null> {
  try {
    return await readLastSubtitleChoice();
  } catch (error) {
    log(`Unable to read last subtitle label: ${errorText(error)}`);
    return null;
  }
}

/**
 * Asks the engine for its tracks again and again until `choose` accepts one. An attempt that
 * throws is logged and the next one follows; false means that the schedule ran out or the
 * restoration is no longer wanted.
 */
async function restoreTrack(
  state: ControllerState,
  choose: (tracks: readonly EmbeddedSubtitleTrack[]) => EmbeddedSubtitleTrack | undefined,
  isWanted: () => boolean,
  schedule: readonly number[],
): Promise<boolean> {
  for await (const _ of attempts(schedule)) {
    if (!isWanted()) return false;
    try {
      const maps = await askForTracks(state, (platform, textureId) => platform.getSubtitleTracks(textureId));
      if (!isWanted()) return false;
      const tracks = parseEmbeddedSubtitleTracks(maps);
      const track = choose(tracks);
      // The engine may report the track later, so a list without it isn't offered and the next
      // attempt asks again.
      if (!track) continue;
      // Has to come before the lookup by index below, which finds the source of the track only
      // among those on offer.
      offerTracks(state, tracks);
      await state.videoController.peek()?.setNativeSubtitleTrack(track.label, track.index);
      if (!isWanted()) return false;
      const source = state.subtitleSources.peek().find(({ nativeTrackIndex }) => nativeTrackIndex === track.index);
      if (source) await setSubtitlesSource(state, source, { persist: false });
      log(`Restored subtitle selection: ${track.label}`);
      return true;
    } catch (error) {
      log(`Subtitle restoration attempt failed: ${errorText(error)}`);
    }
  }
  return false;
}

/** In place of those that the engine reported before. */
function offerTracks(state: ControllerState, tracks: readonly EmbeddedSubtitleTrack[]): void {
  // Only sources without a track index are kept, so a second report replaces the first one instead
  // of doubling its tracks.
  const others = state.subtitleSources.peek().filter(({ nativeTrackIndex }) => nativeTrackIndex === null);
  state.subtitleSources.value = insertBeforeNone(others, tracks.map(sourceFromEmbeddedTrack));
}

/** The engine stops drawing its own. */
async function showInPlaceOfTrack(
  state: ControllerState,
  source: TarvixSubtitlesSource,
  isWanted: () => boolean,
): Promise<void> {
  await state.videoController.peek()?.setNativeSubtitleTrack("", -1);
  // The viewer may have chosen while the engine was switching its track off; that choice then
  // stays.
  if (isWanted()) await setSubtitlesSource(state, source, { persist: false });
}

/**
 * The track index tells the two kinds apart, not the type: a "file" source with an index lies
 * inside the medium.
 */
function isExternal({ type, nativeTrackIndex }: TarvixSubtitlesSource): boolean {
  return type !== "none" && nativeTrackIndex === null;
}
