/*
 * Runs the choice of tracks from question to answer: it gathers the subtitles on offer and the
 * remembered preference, shows the sheet, and stores what the user wants remembered. The selection
 * goes back to the caller, null when the sheet was cancelled or the question was aborted
 * beforehand.
 */
import { itemIdentityKey } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";
import type { CastTracks, TrackQuestion } from "../session/cast_parts.ts";
import { collectPlayerSubtitles, prepareCastSubtitles } from "../subtitles/film_subtitles.ts";
import { subtitleEntries } from "./subtitle_entries.ts";
import type { CastTrackSelection } from "./track_choice.ts";
import { TrackPreferences } from "./track_preference.ts";
import { showCastTrackSheet } from "./track_sheet.tsx";

/** Has the user choose sound and subtitles for the receiver, and remembers the choice. */
export class CastTrackChooser implements CastTracks {
  readonly prepareCastSubtitles = prepareCastSubtitles;
  readonly collectPlayerSubtitles = collectPlayerSubtitles;
  readonly #preferences = new TrackPreferences();

  async pickCastTracks(question: TrackQuestion): Promise<CastTrackSelection | null> {
    const { item, signal } = question;
    const mediaKey = item && itemIdentityKey(item);
    // Neither needs the other, so both are loaded at once and the sheet opens sooner.
    const [preference, entries] = await Promise.all([
      this.#preferences.loadCastTrackPreference(),
      subtitleEntries(question.subtitles, question.hlsSubtitleTracks, mediaKey),
    ]);
    if (signal.aborted) return null;
    const selection = await showCastTrackSheet({ ...question, entries, mediaKey, preference });
    log(`CAST track sheet closed: ${selection ? "send" : "cancelled"}`);
    // Remembering saves the new preference and forgetting stores null in its place. With neither,
    // or after a cancel, the stored one stays untouched.
    if (selection?.rememberPreference) this.#preferences.saveCastTrackPreference(selection.preference);
    else if (selection?.forgetPreference) this.#preferences.saveCastTrackPreference(null);
    return selection;
  }
}
