/*
 * Brings a wish for a picture size or bitrate to an adaptive stream. The wish is stored first and
 * then applied: the nearest rendition is looked up in the engine's media info and selected there.
 * If that throws for an HLS stream, the stream is opened again with only the wanted variant, and
 * from then on changes go the same way until the wish is withdrawn. Renditions that aren't known
 * yet are looked for again a few times. An empty wish gives the choice back to the engine.
 */
import { errorText, log } from "../../../../shared/log.ts";
import type { TrackParameters } from "../../engine_source.ts";
import { later } from "../later.ts";
import { isAdaptive, isHls } from "../media_options.ts";
import type { VlcTrackInfo } from "../vlc_media_info.ts";
import { isSelectable, type PlayedMedium } from "./played_medium.ts";

const mostRetries = 3;
const retryMs = 2000;
const automatic: TrackParameters = { width: null, height: null, bitrate: null };

/** The renditions of one stream. */
export class VideoTracks {
  readonly #medium: PlayedMedium;
  /** Opens the stream again with nothing but the variant that has these values. */
  readonly #reopen: (variant: TrackParameters) => Promise<void>;
  /**
   * Kept apart from the selection, since a retry reads it anew and so follows the latest wish.
   */
  #requested = automatic;
  #selected: number | null = null;
  /**
   * True while the stream is opened with a single variant. Another rendition can then be had only
   * by opening it again.
   */
  #isPinned = false;
  #retries = 0;
  #stopRetry: (() => void) | null = null;

  constructor(medium: PlayedMedium, reopen: (variant: TrackParameters) => Promise<void>) {
    this.#medium = medium;
    this.#reopen = reopen;
  }

  /** Nothing: the engine chooses. */
  async request({ width, height, bitrate }: TrackParameters): Promise<void> {
    // Values below 1 become null, so 0 for all three means the same as no wish.
    const known = (value: number | null) => (value !== null && value >= 1 ? value : null);
    this.#requested = { width: known(width), height: known(height), bitrate: known(bitrate) };
    this.#retries = 0;
    await this.#apply();
  }

  async #apply(): Promise<void> {
    const { controller, signal, source } = this.#medium;
    if (signal.aborted || !controller.isAttached) return;
    try {
      // A wish for a source that isn't adaptive ends here without an effect.
      if (!isAnyGiven(this.#requested)) await this.#release();
      else if (isAdaptive(source)) await this.#select();
    } catch (error) {
      if (signal.aborted) return;
      // Only HLS can be narrowed down by its variant options; for other streams the failure is
      // logged and the picture stays as it is.
      if (!isHls(source)) return log(`Unable to apply the VLC video track selection: ${errorText(error)}`);
      log("Native VLC variant selection is unavailable; reloading through the filtered HLS proxy.");
      await this.#pin(this.#requested);
    }
  }

  async #release(): Promise<void> {
    // Selecting -1 wouldn't bring back the variants that were left out, so the stream is opened
    // again without the limit.
    if (this.#isPinned) return this.#pin(automatic);
    if (this.#selected === null) return;
    this.#selected = null;
    await this.#medium.controller.selectVideoTrack(-1);
    log("VLC video track selection restored to automatic.");
  }

  async #select(): Promise<void> {
    if (this.#isPinned) return this.#pin(this.#requested);
    const { controller, signal } = this.#medium;
    const { videoTracks } = await controller.getMediaInfo();
    if (signal.aborted) return;
    const track = findVideoTrack(videoTracks, this.#requested);
    // No rendition can be compared yet, for instance because the list is still empty.
    if (!track) return this.#tryAgain();
    this.#stopRetry?.();
    this.#stopRetry = null;
    if (track.id === this.#selected) return;
    await controller.selectVideoTrack(track.id);
    this.#selected = track.id;
    const { width, height, bitrate } = track;
    log(`VLC video track ${track.id} selected (${width}x${height} @ ${bitrate}bps).`);
  }

  async #pin(variant: TrackParameters): Promise<void> {
    this.#isPinned = isAnyGiven(variant);
    // The selection belonged to the opening before. If it were kept, choosing the same id later
    // would be skipped.
    this.#selected = null;
    await this.#reopen(variant);
  }

  #tryAgain(): void {
    // One timer at a time, and at most three tries for each request, as request sets the count
    // back to 0.
    if (this.#stopRetry || this.#retries === mostRetries) return;
    this.#retries++;
    this.#stopRetry = later(retryMs, this.#medium.signal, () => {
      // Cleared before the new attempt, or that attempt couldn't plan the next one.
      this.#stopRetry = null;
      this.#apply().catch((error) => log(`Unable to apply the VLC video track selection: ${errorText(error)}`));
    });
  }
}

/** The rendition with this size, else with this bitrate, else the one that comes nearest in any of its values. */
function findVideoTrack(
  tracks: readonly VlcTrackInfo[],
  { width, height, bitrate }: TrackParameters,
): VlcTrackInfo | undefined {
  const offered = tracks.filter(isSelectable);
  // The size needs both sides to match exactly. The bitrate is tried only if no size fits.
  const exact =
    (width && height && offered.find((track) => track.width === width && track.height === height)) ||
    (bitrate && offered.find((track) => track.bitrate === bitrate));
  if (exact) return exact;
  // A value that is missing or 0 on either side is infinitely far away and so can't win.
  const distance = (a: number | null, b: number | null) => (a && b ? Math.abs(a - b) : Number.POSITIVE_INFINITY);
  // The smallest gap of the three counts. For 1280x720, a rendition of 1920x1080 is 360 away and
  // one of 854x480 is 240 away, so the smaller one is taken.
  const distances = offered.map((track) =>
    Math.min(distance(track.width, width), distance(track.height, height), distance(track.bitrate, bitrate)),
  );
  const nearest = Math.min(...distances);
  // Math.min of an empty list is infinite too, so no offer at all also ends as undefined.
  return nearest < Number.POSITIVE_INFINITY ? offered[distances.indexOf(nearest)] : undefined;
}

function isAnyGiven({ width, height, bitrate }: TrackParameters): boolean {
  return width !== null || height !== null || bitrate !== null;
}
