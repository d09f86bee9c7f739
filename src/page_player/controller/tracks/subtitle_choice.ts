import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { loadSubtitles } from "../../../player_kit/subtitles/load_subtitles.ts";
import { rememberSubtitle } from "../../../player_kit/tracks/remembered_subtitle.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** How often subtitles were chosen in a player, so that work for an earlier choice can tell that it is over. */
const choices = new WeakMap<ControllerState, number>();

/** The same as long as nobody chooses again, even the same subtitle. */
export function subtitleChoice(state: ControllerState): number {
  return choices.get(state) ?? 0;
}

/** Offers a subtitle once. Answers the one that is offered: this, or an equal one that was there. */
export function addSubtitleSource(state: ControllerState, source: TarvixSubtitlesSource): TarvixSubtitlesSource {
  const present = state.subtitleSources.peek();
  const equal = present.find((other) => isSameContent(other, source));
  if (equal) return equal;
  state.subtitleSources.value = insertBeforeNone(present, [source]);
  state.postControllerEvent("changeSubtitles");
  return source;
}

export function insertBeforeNone(
  sources: readonly TarvixSubtitlesSource[],
  added: readonly TarvixSubtitlesSource[],
): TarvixSubtitlesSource[] {
  const end = sources.findIndex(({ type }) => type === "none");
  return sources.toSpliced(end < 0 ? sources.length : end, 0, ...added);
}

/** The "none" entry, and the subtitle that is meant to show. */
export function selectInitialSubtitle(state: ControllerState): void {
  const none = createSubtitlesSource({ type: "none", name: "Default subtitles" });
  const sources = [...state.subtitleSources.peek(), none];
  state.subtitleSources.value = sources;
  const choice = sources.find(({ selectedByDefault }) => selectedByDefault) ?? none;
  void setSubtitlesSource(state, choice, { initial: true });
}

interface SubtitleChoiceOptions {
  /** For the next time, and for other films; an `initial` one never is. */
  readonly persist?: boolean;
  readonly initial?: boolean;
  /** Not by the viewer, so that a better one may take its place. */
  readonly isAutomatic?: boolean;
}

/** Shows a subtitle. Tracks inside the medium are drawn by the engine, and those in pieces are loaded as they are needed. */
export async function setSubtitlesSource(
  state: ControllerState,
  source: TarvixSubtitlesSource,
  { persist = true, initial = false, isAutomatic = initial }: SubtitleChoiceOptions = {},
): Promise<void> {
  if (!isAutomatic) state.isSubtitleChosen = true;
  const choice = subtitleChoice(state) + 1;
  choices.set(state, choice);
  state.selectedSubtitleSource.value = source;
  state.pendingSyncPoint.value = null;
  const dataSource = state.dataSource.peek();
  if (persist && !initial && state.configuration.restoreSubtitle && dataSource) rememberSubtitle(dataSource, source);
  state.subtitleCues.value = [];
  state.loadedSegmentAddresses = [];
  state.segmentLoadRunning = false;
  if (source.type !== "none" && source.nativeTrackIndex === null) {
    if (source.segmented) return;
    const cues = await loadSubtitles(source);
    if (choice !== subtitleChoice(state)) return;
    state.subtitleCues.value = cues;
  }
  state.postEvent("changedSubtitles");
  if (!initial) state.postControllerEvent("changeSubtitles");
}

function isSameContent(a: TarvixSubtitlesSource, b: TarvixSubtitlesSource): boolean {
  if (a.type !== b.type) return false;
  if (a.urls?.length || b.urls?.length) return a.urls?.[0] === b.urls?.[0];
  return a.name === b.name && a.content === b.content;
}
