/*
 * Fetches the lines of a subtitle that comes in pieces, a few pieces ahead of the film. A call
 * picks the pieces near the position whose addresses the state doesn't list yet, reads them side
 * by side, then adds both their addresses and their cues to the state, so the next call asks only
 * for the rest. It returns at once while segmentLoadRunning is set or while the subtitle is
 * pausing after a failure.
 */
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { readSubtitles } from "../../../player_kit/subtitles/load_subtitles.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { subtitleChoice } from "./subtitle_choice.ts";

const piecesAhead = 5;
const usualPieceMs = 5000;
const mostAtOnce = 8;
const pauseAfterFailureMs = 5000;

/** When the pieces of a subtitle may be asked for again. */
const pauses = new WeakMap<TarvixSubtitlesSource, number>();

/** Loads the pieces of the chosen subtitle around `position` (milliseconds) that aren't there yet. Never fails. */
export async function loadSubtitleSegments(state: ControllerState, position: number): Promise<void> {
  const source = state.selectedSubtitleSource.peek();
  if (state.segmentLoadRunning || !source || (pauses.get(source) ?? 0) > Date.now()) return;
  const addresses = wantedAddresses(source, position, state.loadedSegmentAddresses);
  if (addresses.length === 0) return;
  state.segmentLoadRunning = true;
  const choice = subtitleChoice(state);
  // One read for each piece, with its address as the only one. allSettled lets a failed piece
  // leave the others usable: its address isn't noted as loaded, so it is asked for again once the
  // pause is over.
  const results = await Promise.allSettled(addresses.map((address) => readSubtitles({ ...source, urls: [address] })));
  const failure = results.find((result) => result.status === "rejected");
  if (failure) {
    log(`Load adaptive subtitle segments failed: ${errorText(failure.reason)}`);
    pauses.set(source, Date.now() + pauseAfterFailureMs);
  }
  // The choice was noted before the reads, so cues of a subtitle that is no longer chosen don't
  // end up among those of the new one.
  if (choice !== subtitleChoice(state)) return;
  state.segmentLoadRunning = false;
  const isLoaded = (_: unknown, place: number) => results[place]!.status === "fulfilled";
  state.loadedSegmentAddresses = [...state.loadedSegmentAddresses, ...addresses.filter(isLoaded)];
  const cues = results.flatMap((result) => (result.status === "fulfilled" ? result.value : []));
  if (cues.length > 0) state.subtitleCues.value = inTimeOrder([...state.subtitleCues.peek(), ...cues]);
}

function wantedAddresses(
  { segments, segmentDurationMs }: TarvixSubtitlesSource,
  position: number,
  loaded: readonly string[],
): string[] {
  // At position 12000 with pieces of 4000 ms the window ends at 32000: the pieces from 12000 to
  // 28000 are taken, the one that ends at 32000 is not. A duration of 0 counts as unknown. The
  // piece at the position itself is taken even if it is longer than the window.
  const windowEnd = Math.trunc(position) + piecesAhead * (segmentDurationMs || usualPieceMs);
  // The limit comes before loaded pieces are dropped, so it counts those too.
  return (segments ?? [])
    .filter(({ start, end }) => end > position && (end < windowEnd || start <= position))
    .slice(0, mostAtOnce)
    .map(({ address }) => address)
    .filter((address) => !loaded.includes(address));
}

/** A line that lasts into the next piece stands in both. */
function inTimeOrder(cues: readonly TarvixSubtitle[]): TarvixSubtitle[] {
  // Sorting brings the two copies of a line together, so comparing neighbours finds them. Texts
  // are compared as strings, by content.
  const ordered = cues.toSorted((a, b) => a.start - b.start);
  return ordered.filter((cue, place) => {
    const before = ordered[place - 1];
    return (
      !before || cue.start !== before.start || cue.end !== before.end || String(cue.texts) !== String(before.texts)
    );
  });
}
