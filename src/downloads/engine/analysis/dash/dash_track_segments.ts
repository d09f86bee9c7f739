/*
 * Turns one chosen track of a DASH manifest into the list of addresses to download. The numbers in
 * the track's id lead back to its set and representation, whose segments are then copied one by
 * one under a limit on the letters of their addresses. A track with another form of id is a single
 * file if it has an address. Faults raised while the segments are worked out leave as messages in
 * two languages.
 */
import { DashFault, type DashFaultCode, dashSegments } from "../../../../shared/dash/dash_segments.ts";
import type { DashManifest, DashSet } from "../../../../shared/dash/read_dash.ts";
import { type MediaSegment, wholeFile } from "../../../../shared/downloads/download_task.ts";
import { UnsupportedMediaSourceException } from "../../unsupported_media_source.ts";
import type { MediaTrack } from "../media_analysis.ts";

const mostSegments = 100_000;
/** Letters of all addresses of a track. They are kept with the download. */
const longestPlan = 64 * 1024 * 1024;

const faults: Readonly<Record<DashFaultCode, readonly [spanish: string, english: string]>> = {
  noMedia: ["El SegmentTemplate DASH no declara media.", "The DASH SegmentTemplate names no media."],
  noLength: [
    "El DASH no permite calcular sus segmentos sin SegmentTimeline ni duración total.",
    "The segments of this DASH manifest can't be told without a SegmentTimeline or a total duration.",
  ],
  indexOnly: [
    "Este DASH usa un índice SegmentBase todavía no compatible.",
    "This DASH manifest uses a SegmentBase index, which isn't supported yet.",
  ],
  notWeb: ["El DASH usa una dirección que no es web.", "The DASH manifest uses an address that is not on the web."],
};

/**
 * Both numbers count from 0: "dash-video-2-1" is representation 1 of set 2.
 */
const trackId = /^dash-[^-]+-(\d+)-(\d+)$/;

/** The set that a track was found in. */
function dashSetOf({ periods }: DashManifest, { id }: MediaTrack): DashSet | undefined {
  // Sets are numbered through all periods: with two sets in the first period, set 3 is the second
  // one of the next. An id that doesn't match gives NaN, which finds nothing.
  return periods.flatMap(({ sets }) => sets)[Number(trackId.exec(id)?.[1])];
}

/** Everything that has to be fetched for a track, in the order of the film. */
export function dashTrackSegments(manifest: DashManifest, track: MediaTrack): MediaSegment[] {
  const { id, label, url } = track;
  const place = trackId.exec(id);
  if (!place) {
    if (url) return [wholeFile(url)];
    throw new UnsupportedMediaSourceException(
      `No se pudo localizar ${label} en el DASH.`,
      `${label} could not be found in the DASH manifest.`,
    );
  }
  const representation = dashSetOf(manifest, track)?.representations[Number(place[2])];
  if (!representation) {
    throw new UnsupportedMediaSourceException(`La pista ${label} ya no existe.`, `The track ${label} is gone.`);
  }
  try {
    const segments: MediaSegment[] = [];
    let length = 0;
    for (const { url, rangeStart, rangeLength } of dashSegments(representation)) {
      length += url.length;
      // Checked before the segment is added, so a plan that is too long fails as a whole.
      if (length > longestPlan) throw UnsupportedMediaSourceException.for("bad_plan");
      segments.push({ url, rangeStart, rangeLength });
      if (segments.length === mostSegments) break;
    }
    return segments;
  } catch (error) {
    // The "bad_plan" exception from inside the loop passes through here unchanged.
    throw error instanceof DashFault ? new UnsupportedMediaSourceException(...faults[error.code]) : error;
  }
}
