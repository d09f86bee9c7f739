import type { AudioTrackMap } from "../../shared/channels/player.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ControllerState } from "../controller/controller_state.ts";
import type { ManifestAudioTrack } from "../manifest/tracks.ts";
import { saveAudioSelection } from "../memory/audio_selection.ts";
import { isTorrent } from "../sources/data_source.ts";
import { audioTrackMatches, audioTracksFromMaps, rememberedTrack } from "./audio_matching.ts";
import { askForTracks, attempts } from "./engine_tracks.ts";

/** An engine may still be looking for its tracks when the film is ready. */
const scheduleMs = [0, 250, 500, 1000];

/** Lists the sounds of a torrent's film, and chooses the one that the viewer had. Never fails. */
export async function discoverAudioTracks(state: ControllerState): Promise<void> {
  const source = state.dataSource.peek();
  if (!source || !isTorrent(source)) return;
  const generation = state.sourceGeneration;
  const videoController = state.videoController.peek();
  try {
    let maps: readonly AudioTrackMap[] = [];
    for await (const _ of attempts(scheduleMs)) {
      if (!state.isCurrent(generation)) return;
      maps = await askForTracks(state, (platform, textureId) => platform.getAudioTracks(textureId));
      if (maps.length > 0) break;
    }
    if (maps.length === 0 || !state.isCurrent(generation) || videoController !== state.videoController.peek()) return;
    log(`Audio tracks (${state.activeEngine.peek()}): ${JSON.stringify(maps)}`);
    await offer(state, audioTracksFromMaps(maps));
  } catch (error) {
    log(`Unable to discover audio tracks: ${errorText(error)}`);
  }
}

async function offer(state: ControllerState, tracks: readonly ManifestAudioTrack[]): Promise<void> {
  state.manifestAudioTracks.value = tracks;
  const wanted = state.pendingAudioSelection ?? state.selectedAudioTrack.peek();
  state.pendingAudioSelection = null;
  const track = (wanted && tracks.find((candidate) => audioTrackMatches(wanted, candidate))) ?? tracks[0]!;
  // The engine plays the first one anyway
  if (!wanted) state.selectedAudioTrack.value = track;
  else {
    log(`Restoring audio track (${state.activeEngine.peek()}): ${track.label}`);
    await selectAudioTrack(state, track, false);
  }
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
    // The engine plays the first one when nobody chose
    state.selectedAudioTrack.value ??= tracks[0]!;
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
  if (!selected) return undefined;
  const same = tracks.filter((track) => audioTrackMatches(selected, track));
  return same.find(({ index }) => index === selected.index) ?? same[0];
}

/** `persist`: for the next time that this film is played. */
export async function selectAudioTrack(
  state: ControllerState,
  track: ManifestAudioTrack,
  persist = true,
): Promise<void> {
  const videoController = state.requireVideoController();
  const generation = state.sourceGeneration;
  const name = track.language ?? track.label;
  await videoController.ask((platform, textureId) => platform.setAudioTrack(textureId, name, track.index));
  if (!state.isCurrent(generation)) return;
  state.selectedAudioTrack.value = track;
  const source = state.dataSource.peek();
  if (!persist || !state.configuration.restoreAudio || !source) return;
  saveAudioSelection(source, rememberedTrack(track)).catch((error) =>
    log(`Unable to persist audio selection: ${errorText(error)}`),
  );
}
