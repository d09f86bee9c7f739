import { isTorrent } from "../../../player_kit/sources/data_source.ts";
import type { ManifestAudioTrack } from "../../../player_kit/sources/film_tracks.ts";
import { audioTracksFromMaps, rememberAudio } from "../../../player_kit/tracks/audio_matching.ts";
import { closestTrack } from "../../../player_kit/tracks/closest_track.ts";
import type { AudioTrackMap } from "../../../shared/channels/player.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { askForTracks, attempts } from "./engine_tracks.ts";

/** An engine may still be looking for its tracks when the film is ready. */
const scheduleMs = [0, 250, 500, 1000];

/** The film begins with the sound that the viewer had, unless the engine takes longer than this to find it. */
const longestWaitMs = 2000;

/** Of a film that is ready. Before anything is heard, if there is a choice to restore. Never fails. */
export async function restoreAudio(state: ControllerState): Promise<void> {
  const hasWish = wantedAudio(state) !== null;
  const isDiscovered = discoverAudioTracks(state);
  if (hasWish) await Promise.race([isDiscovered, new Promise((resolve) => setTimeout(resolve, longestWaitMs))]);
}

const wantedAudio = (state: ControllerState) => state.pendingAudioSelection ?? state.selectedAudioTrack.peek();

/** Finds the sounds of the film, and chooses the one that the viewer had. Never fails. */
export async function discoverAudioTracks(state: ControllerState): Promise<void> {
  const source = state.dataSource.peek();
  const isListed = (state.manifestAudioTracks.peek() ?? []).length > 0;
  // Others are listed when somebody asks for them
  if (!source || !(isTorrent(source) || isListed || wantedAudio(state))) return;
  const generation = state.sourceGeneration;
  const videoController = state.videoController.peek();
  const isWanted = () => state.isCurrent(generation) && videoController === state.videoController.peek();
  for await (const _ of attempts(scheduleMs)) {
    if (!isWanted()) return;
    try {
      const maps = await askForTracks(state, (platform, textureId) => platform.getAudioTracks(textureId));
      if (maps.length === 0) continue;
      if (!isWanted()) return;
      log(`Audio tracks (${state.activeEngine.peek()}): ${JSON.stringify(maps)}`);
      return await offer(state, maps);
    } catch (error) {
      log(`Unable to discover audio tracks: ${errorText(error)}`);
    }
  }
}

async function offer(state: ControllerState, maps: readonly AudioTrackMap[]): Promise<void> {
  const tracks = audioTracksFromMaps(maps);
  if (!state.manifestAudioTracks.peek()?.length) state.manifestAudioTracks.value = tracks;
  const wanted = wantedAudio(state);
  state.pendingAudioSelection = null;
  const playing = playingOf(maps, tracks);
  const track = (wanted && closestTrack(tracks, wanted)) ?? playing ?? tracks[0]!;
  if (!wanted || track === playing) {
    state.selectedAudioTrack.value = track;
    return;
  }
  log(`Restoring audio track (${state.activeEngine.peek()}): ${track.label}`);
  await selectAudioTrack(state, track, false);
}

/** Undefined for an engine that doesn't tell. */
function playingOf(maps: readonly AudioTrackMap[], tracks: readonly ManifestAudioTrack[]) {
  return tracks[maps.findIndex(({ selected }) => selected === true)];
}

/** Those to choose from: an engine may know more than a manifest tells. Never fails. */
export async function listAudioTracks(state: ControllerState): Promise<readonly ManifestAudioTrack[]> {
  const generation = state.sourceGeneration;
  const known = state.manifestAudioTracks.peek() ?? [];
  if (known.length > 1) return known;
  try {
    const maps = await askForTracks(state, (platform, textureId) => platform.getAudioTracks(textureId));
    if (maps.length === 0 || !state.isCurrent(generation)) return known;
    log(`Audio tracks (${state.activeEngine.peek()}): ${JSON.stringify(maps)}`);
    const tracks = audioTracksFromMaps(maps);
    state.manifestAudioTracks.value = tracks;
    // The engine plays the first one when nobody chose, unless it says otherwise
    state.selectedAudioTrack.value ??= playingOf(maps, tracks) ?? tracks[0]!;
    return tracks;
  } catch {
    return known;
  }
}

/** The one that plays. An engine may have named and numbered it anew. */
export function playingAudioTrack(
  tracks: readonly ManifestAudioTrack[],
  selected: ManifestAudioTrack | null,
): ManifestAudioTrack | undefined {
  return selected ? closestTrack(tracks, selected) : undefined;
}

/** `persist`: for the next time that this film is played. */
export async function selectAudioTrack(
  state: ControllerState,
  track: ManifestAudioTrack,
  persist = true,
): Promise<void> {
  const videoController = state.requireVideoController();
  const generation = state.sourceGeneration;
  if (persist) state.pendingAudioSelection = null;
  const name = track.language ?? track.label;
  await videoController.ask((platform, textureId) => platform.setAudioTrack(textureId, name, track.index));
  if (!state.isCurrent(generation)) return;
  state.selectedAudioTrack.value = track;
  const source = state.dataSource.peek();
  if (persist && state.configuration.restoreAudio && source) rememberAudio(source, track);
}
