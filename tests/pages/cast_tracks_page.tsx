/*
 * Sets up a page on which the chooser of cast tracks can be asked, with a box in memory where the
 * application keeps a stored one. start has to run before ask, since it registers that box and
 * draws the host for overlays. What is set in the box lands in stored, which outlives each
 * chooser.
 */
import { render } from "preact";
import type { TrackQuestion } from "../../src/cast_flow/session/cast_parts.ts";
import { CastTrackChooser } from "../../src/cast_flow/tracks/cast_tracks.ts";
import type { PersistentBox } from "../../src/core_bridge/index.ts";
import { put } from "../../src/services/registry.ts";
import { OverlayHost, startArrowKeys } from "../../src/ui_kit/index.ts";

export { put } from "../../src/services/registry.ts";
export { connect } from "./player_page.ts";

/** What is remembered between two films. */
export const stored = new Map<string, unknown>();

const box: Pick<PersistentBox, "get" | "set"> = {
  // An unknown key answers null, never undefined; the cast checks nothing at run time.
  get: async (key) => (stored.get(key) as string | undefined) ?? null,
  async set(key, value) {
    stored.set(key, value);
    return true;
  },
};

export function start(): void {
  put("persistentBox", box as PersistentBox);
  startArrowKeys();
  const place = document.createElement("div");
  document.body.append(place);
  render(<OverlayHost />, place);
}

/** As at the next start of the application. */
export function ask(question: Partial<TrackQuestion>) {
  // Each question gets a new chooser, so no field of an earlier one carries over. The signal never
  // aborts unless the question brings its own.
  return new CastTrackChooser().pickCastTracks({
    subtitles: [],
    audioTracks: [],
    hlsSubtitleTracks: [],
    item: null,
    protocol: "googleCast",
    signal: new AbortController().signal,
    ...question,
  });
}
