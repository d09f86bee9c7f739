/*
 * Builds the list of a subtitle menu, carries out a choice from it and finds the entry to mark.
 * Listing merges the player's subtitles with the engine's current tracks without storing the
 * result, so a chosen entry may be absent from the state's list. Marking therefore compares by
 * content or by closest track, not just by identity.
 */
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { sourcesOfEngine } from "../../../player_kit/tracks/embedded_subtitles.ts";
import { closestSubtitle, knownTrackOf } from "../../../player_kit/tracks/remembered_subtitle.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { askForTracks } from "./engine_tracks.ts";
import { setSubtitlesSource } from "./subtitle_choice.ts";

/** What a menu offers: the subtitles of the player, those that the engine finds in the medium now, and "none". */
export async function listSubtitles(state: ControllerState): Promise<readonly TarvixSubtitlesSource[]> {
  let offered = state.subtitleSources.peek();
  try {
    const maps = await askForTracks(state, (platform, textureId) => platform.getSubtitleTracks(textureId));
    // Read again, since subtitles may have been added while the engine was answering.
    offered = state.subtitleSources.peek();
    if (maps.length > 0) {
      // Earlier tracks give way to the new list, but only if it has entries: an empty answer keeps
      // them.
      const others = offered.filter(({ nativeTrackIndex }) => nativeTrackIndex === null);
      offered = [...others, ...sourcesOfEngine(maps, others)];
    }
  } catch (error) {
    log(`Unable to read embedded subtitle tracks: ${errorText(error)}`);
  }
  if (offered.some(({ type }) => type === "none")) return offered;
  return [...offered, createSubtitlesSource({ type: "none", name: "Default subtitles" })];
}

/** As the viewer's choice. The engine draws no other track. False: there is nothing in it to show. */
export async function chooseSubtitle(state: ControllerState, source: TarvixSubtitlesSource): Promise<boolean> {
  const { type, name, nativeTrackIndex } = source;
  const isTrack = type !== "none" && nativeTrackIndex !== null;
  // Not awaited: a failing engine is logged and doesn't hold up the choice. Index -1 makes it draw
  // none, so its track doesn't show along with loaded lines.
  state.videoController
    .peek()
    ?.setNativeSubtitleTrack(isTrack ? (name ?? "") : "", isTrack ? nativeTrackIndex : -1)
    .catch((error) => log(`The engine did not change its subtitle track: ${errorText(error)}`));
  await setSubtitlesSource(state, source);
  const isLoaded = !isTrack && type !== "none" && !source.segmented;
  // Lines in pieces come later, and after a newer choice the cues are no longer this subtitle's,
  // so neither case counts as empty.
  return !isLoaded || source !== state.selectedSubtitleSource.peek() || state.subtitleCues.peek().length > 0;
}

/** The one that shows. An engine that opened the film again may have numbered its tracks anew. */
export function shownSubtitle(
  offered: readonly TarvixSubtitlesSource[],
  shown: TarvixSubtitlesSource | null,
): TarvixSubtitlesSource | undefined {
  if (!shown || shown.nativeTrackIndex === null) return offered.find((source) => isSameSubtitleSource(source, shown));
  // Indexes only separate tracks from the rest here; the match itself goes by what is known of the
  // track.
  const tracks = offered.filter(({ nativeTrackIndex }) => nativeTrackIndex !== null);
  return closestSubtitle(tracks, knownTrackOf(shown));
}

function isSameSubtitleSource(a: TarvixSubtitlesSource, b: TarvixSubtitlesSource | null): boolean {
  if (!b) return false;
  if (a.type === "none" || b.type === "none") return a.type === b.type;
  // A blank name becomes null and so equals a missing one.
  const plain = (name: string | null) => name?.trim().toLowerCase() || null;
  return a === b || (a.type === b.type && plain(a.name) === plain(b.name) && a.urls?.[0] === b.urls?.[0]);
}
