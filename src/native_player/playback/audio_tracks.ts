/*
 * Selects the audio track of a medium, either because the viewer picked it or by itself when the
 * medium opens. A pick is remembered under the memory of the launch, and the automatic choice
 * reads it back and ranks it before the preferred languages.
 */
import type { ReadonlySignal } from "@preact/signals";
import { loadAudioSelection } from "../../player_kit/memory/audio_selection.ts";
import { audioTracksFromMaps, rememberAudio } from "../../player_kit/tracks/audio_matching.ts";
import { closestTrack } from "../../player_kit/tracks/closest_track.ts";
import type { NativePlayerLaunch } from "../../shared/native_player.ts";
import type { Playback } from "./native_playback.ts";

/** Which sound is heard: what the viewer chooses, also for the next time. */
export class AudioTracks {
  readonly #playback: Playback;
  readonly #launch: ReadonlySignal<NativePlayerLaunch | null>;

  constructor(playback: Playback, launch: ReadonlySignal<NativePlayerLaunch | null>) {
    this.#playback = playback;
    this.#launch = launch;
  }

  choose(index: number): void {
    void this.#playback.selectAudio(index);
    // An index that isn't among the known tracks is not remembered.
    const track = audioTracksFromMaps(this.#playback.audioTracks.value).find((track) => track.index === index);
    const memory = this.#launch.value?.memory;
    if (memory && track) rememberAudio(memory, track);
  }

  /** What the viewer chose, else what the application prefers. */
  async selectFirst(): Promise<void> {
    const launch = this.#launch.value;
    if (!launch) return;
    const chosen = await loadAudioSelection(launch.memory);
    const wanted = [chosen, ...launch.preferredAudioLanguages.map((language) => ({ language }))];
    // Without a memory or a preference, the track lists needn't be fetched.
    if (!wanted.some(Boolean)) return;
    await this.#playback.refreshTracks();
    // A new launch during the waits has its own choice to make.
    if (launch !== this.#launch.value) return;
    const tracks = this.#playback.audioTracks.value;
    const known = audioTracksFromMaps(tracks);
    // The first wish with a match wins. The test is against null because 0 is a valid index: from
    // [null, undefined, 0] it finds 0.
    const index = wanted.map((track) => track && closestTrack(known, track)?.index).find((found) => found != null);
    const track = tracks.find((each) => each.index === index);
    // With no match, or if the track is already selected, the sound stays as it is.
    if (track && !track.selected) await this.#playback.selectAudio(track.index);
  }
}
