/*
 * Lists the sounds of a film and switches between them, either on request or by itself when there
 * is just one. A request is resolved from a name and an index to one track, which is then set with
 * the playing position restored where needed. The id that was set last is remembered, so asking
 * for it again does nothing. The automatic choice respects that memory and is limited by a check
 * that is handed in from outside.
 */
import { errorText, log } from "../../../../shared/log.ts";
import type { VlcTrack } from "../vlc_media_info.ts";
import type { OnlyTrackCheck } from "./only_track_check.ts";
import { findTrack, inSamePlace, isSelectable, type PlayedMedium } from "./played_medium.ts";

const meaningless = ["und", "unknown", "null"];

/** The sounds of one film. */
export class AudioTracks {
  readonly #medium: PlayedMedium;
  readonly #check: OnlyTrackCheck;
  #selected: number | null = null;

  constructor(medium: PlayedMedium, check: OnlyTrackCheck) {
    this.#medium = medium;
    this.#check = check;
  }

  async list(): Promise<VlcTrack[]> {
    return (await this.#medium.controller.getAudioTracks()).filter(isSelectable);
  }

  /** `index`: the id of a track, else its place in the list. */
  async select(name: string | null, index: number | null): Promise<void> {
    const start = performance.now();
    const tracks = await this.list();
    // The id goes before the place: with the ids 1, 2 and 3, index 1 means the first track, not
    // the second. Index 0 matches no id there and so falls back to the first place.
    const indexed = index === null ? undefined : (tracks.find(({ id }) => id === index) ?? tracks[index]);
    // Placeholder names would match nothing useful, so they are dropped and the index alone
    // decides.
    const isName = name !== null && !meaningless.includes(name.trim().toLowerCase());
    const track = findTrack(tracks, isName ? name : null, indexed);
    if (!track || track.id === this.#selected) return;
    const { position } = this.#medium.controller.value.peek();
    await inSamePlace(this.#medium, async () => {
      await this.#medium.controller.setAudioTrack(track.id);
      // Set only after the engine took the track, so a refused one can be asked for again.
      this.#selected = track.id;
    });
    const elapsed = Math.round(performance.now() - start);
    log(`VLC audio track ${track.id}:${track.name} applied in ${elapsed}ms at ${position}ms.`);
  }

  /** After the engine opened the film anew. */
  forget(): void {
    this.#selected = null;
  }

  /** The engine may leave a film silent that has a single sound. */
  async selectOnlyTrack(): Promise<void> {
    // A positive answer uses up one of the limited checks, so this is asked once per call and
    // before the engine is.
    if (!this.#check.isDue()) return;
    const { controller, signal } = this.#medium;
    try {
      const tracks = await this.list();
      // An empty list leaves areTracksKnown false, so that a later call may look again.
      if (signal.aborted || tracks.length === 0) return;
      this.#check.areTracksKnown = true;
      // With several sounds the choice isn't made here, and a sound that was already selected
      // isn't overruled.
      if (tracks.length > 1 || this.#selected !== null) return;
      const [{ id }] = tracks as [VlcTrack];
      await controller.setAudioTrack(id);
      this.#selected = id;
      log(`VLC selected the only audio track (${id}).`);
    } catch (error) {
      log(`VLC could not check the audio track: ${errorText(error)}`);
    }
  }
}
