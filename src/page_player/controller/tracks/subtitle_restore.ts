import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { sourcesOfEngine } from "../../../player_kit/tracks/embedded_subtitles.ts";
import { closestSubtitle, knownTrackOf, RememberedSubtitle } from "../../../player_kit/tracks/remembered_subtitle.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { askForTracks, attempts } from "./engine_tracks.ts";
import { addSubtitleSource, insertBeforeNone, setSubtitlesSource, subtitleChoice } from "./subtitle_choice.ts";

/** An engine finds the tracks of a medium only some time after it is open. */
const scheduleMs = [0, 250, 500, 1000, 2000, 2000, 2000];
const lastChoiceScheduleMs = scheduleMs.slice(0, 4);

/** Of those on offer. `isLastTry`: no more will come. */
type Choose = (offered: readonly TarvixSubtitlesSource[], isLastTry: boolean) => TarvixSubtitlesSource | undefined;

/** Chooses anew for the film that is open, as long as the viewer hasn't. */
const choosers = new WeakMap<ControllerState, () => Promise<unknown>>();

/**
 * Shows what the viewer chose for this film, else what answers the last choice for any film, else the one meant to show.
 * Ends without effect when another source is opened or the viewer chooses meanwhile. Never fails.
 */
export async function restoreSubtitleSelection(
  state: ControllerState,
  source: TarvixDataSource,
  generation: number,
): Promise<void> {
  const isWanted = () => state.isCurrent(generation) && state.dataSource.peek() === source && !state.isSubtitleChosen;
  try {
    const remembered = state.configuration.restoreSubtitle ? await RememberedSubtitle.of(source) : null;
    const isOfFilm = remembered?.isOfFilm ?? false;
    const choose: Choose = (offered, isLastTry) =>
      remembered?.find(offered, isLastTry) ??
      (isOfFilm && !isLastTry ? undefined : offered.find(({ selectedByDefault }) => selectedByDefault));
    choosers.set(state, () => restore(state, choose, isWanted, [0]));
    await restore(state, choose, isWanted, isOfFilm ? scheduleMs : lastChoiceScheduleMs, { waitsForTracks: !isOfFilm });
  } catch (error) {
    log(`Unable to read persistent subtitle selection: ${errorText(error)}`);
  }
}

/** When another subtitle has arrived. Never fails. */
export async function chooseSubtitleAgain(state: ControllerState): Promise<void> {
  await choosers.get(state)?.();
}

/** For an engine that opens the film again. False: the track wasn't found. */
export function restoreEmbeddedSubtitleTrack(
  state: ControllerState,
  source: TarvixDataSource,
  wanted: TarvixSubtitlesSource,
  generation: number,
): Promise<boolean> {
  const choice = subtitleChoice(state);
  const isWanted = () =>
    state.isCurrent(generation) && state.dataSource.peek() === source && choice === subtitleChoice(state);
  const choose: Choose = (offered) => closestSubtitle(offered.filter(isTrack), knownTrackOf(wanted));
  return restore(state, choose, isWanted, scheduleMs, { isNewEngine: true });
}

interface RestoreOptions {
  /** One inside the medium may be a better choice than what is there before the engine has found any. */
  readonly waitsForTracks?: boolean;
  /** It doesn't know yet what shows. */
  readonly isNewEngine?: boolean;
}

async function restore(
  state: ControllerState,
  choose: Choose,
  isWanted: () => boolean,
  schedule: readonly number[],
  { waitsForTracks = false, isNewEngine = false }: RestoreOptions = {},
): Promise<boolean> {
  let triesLeft = schedule.length;
  for await (const _ of attempts(schedule)) {
    triesLeft--;
    if (!isWanted()) return false;
    try {
      const tracks = await tracksOfEngine(state);
      if (!isWanted()) return false;
      const others = state.subtitleSources.peek().filter((source) => !isTrack(source));
      const chosen = choose(insertBeforeNone(others, tracks), triesLeft === 0);
      if (!chosen) continue;
      // In place of those that the engine reported before
      if (tracks.length > 0) state.subtitleSources.value = insertBeforeNone(others, tracks);
      if (isNewEngine || !isShown(state, chosen)) {
        await show(state, chosen, isWanted);
        log(`Restored subtitle selection: ${chosen.name}`);
      }
      if (tracks.length > 0 || !waitsForTracks) return true;
    } catch (error) {
      log(`Subtitle restoration attempt failed: ${errorText(error)}`);
    }
  }
  return false;
}

function isShown(state: ControllerState, chosen: TarvixSubtitlesSource): boolean {
  const shown = state.selectedSubtitleSource.peek();
  return isTrack(chosen) ? shown?.nativeTrackIndex === chosen.nativeTrackIndex : shown === chosen;
}

/** Without an answer of the engine, what came with the film can still be shown. */
async function tracksOfEngine(state: ControllerState): Promise<TarvixSubtitlesSource[]> {
  try {
    const maps = await askForTracks(state, (platform, textureId) => platform.getSubtitleTracks(textureId));
    return sourcesOfEngine(maps, state.subtitleSources.peek());
  } catch (error) {
    log(`Unable to read embedded subtitle tracks: ${errorText(error)}`);
    return [];
  }
}

async function show(state: ControllerState, chosen: TarvixSubtitlesSource, isWanted: () => boolean): Promise<void> {
  const isOffered = chosen.type === "none" || state.subtitleSources.peek().includes(chosen);
  const source = isOffered ? chosen : addSubtitleSource(state, chosen);
  // The engine draws no other track than this
  const { nativeTrackIndex, name } = source;
  await state.videoController
    .peek()
    ?.setNativeSubtitleTrack(nativeTrackIndex === null ? "" : name, nativeTrackIndex ?? -1);
  if (isWanted()) await setSubtitlesSource(state, source, { persist: false, isAutomatic: true });
}

function isTrack({ nativeTrackIndex }: TarvixSubtitlesSource): boolean {
  return nativeTrackIndex !== null;
}
