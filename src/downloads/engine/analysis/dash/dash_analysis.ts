/*
 * Turns the text of a DASH manifest into the analysis that offers its video, audio and subtitle
 * tracks. readDashManifest parses it, tracksOf makes tracks from each set, and the result is split
 * by kind, with the external subtitles placed before the manifest's own. Too many tracks or no
 * video is refused with an exception, while protection is only reported in the result. The
 * manifest text is kept in the analysis.
 */
import { type DashSet, dashBaseUrl } from "../../../../shared/dash/read_dash.ts";
import { pick } from "../../../../ui_kit/index.ts";
import { UnsupportedMediaSourceException } from "../../unsupported_media_source.ts";
import { bandwidthSuffix } from "../bit_rates.ts";
import {
  analysisTitle,
  createTrack,
  type MediaAnalysis,
  type MediaTrack,
  orderVideoTracks,
  type SourceDescription,
} from "../media_analysis.ts";
import { readDashManifest } from "./dash_manifest.ts";

/**
 * Has no entry for images, so tracksOf must drop them before looking here.
 */
const kinds = { video: "video", audio: "audio", text: "subtitle" } as const;
const mostTracks = 1000;

export function analyzeDashManifest(description: SourceDescription, text: string): MediaAnalysis {
  const { source, title, headers, mimeType, externalSubtitles } = description;
  const { durationSeconds, periods } = readDashManifest(text, source);
  const sets = periods.flatMap((period) => period.sets);
  // Counted before any track is made, images included: 1000 pass, 1001 are refused.
  if (sets.reduce((sum, { representations }) => sum + representations.length, 0) > mostTracks) {
    throw new UnsupportedMediaSourceException(
      "El manifiesto DASH declara demasiadas pistas.",
      "The DASH manifest lists too many tracks.",
    );
  }
  // flatMap hands tracksOf the set's index, which runs on through all periods: after a period with
  // two sets, the next one starts at 2.
  const tracks = sets.flatMap(tracksOf);
  const videoTracks = orderVideoTracks(tracks.filter(({ kind }) => kind === "video"));
  if (videoTracks.length === 0) {
    throw new UnsupportedMediaSourceException(
      "El manifiesto DASH no contiene una pista de video.",
      "The DASH manifest has no video track.",
    );
  }
  // One protected set, of whatever kind, marks the whole film.
  const isProtected = sets.some((set) => set.isProtected);
  return {
    source,
    title: analysisTitle(title, source),
    kind: "dash",
    headers,
    videoTracks,
    audioTracks: tracks.filter(({ kind }) => kind === "audio"),
    subtitleTracks: [...externalSubtitles, ...tracks.filter(({ kind }) => kind === "subtitle")],
    manifest: text,
    mimeType,
    contentLength: null,
    durationSeconds,
    protected: isProtected,
    protectionReason: isProtected
      ? pick(
          "El manifiesto DASH declara protección/DRM y no se puede descargar como archivo normal.",
          "The DASH manifest declares protection/DRM and can't be downloaded as an ordinary file.",
        )
      : null,
  };
}

/**
 * The place and index in each id come from the manifest's order, so they must be taken before
 * sorting or filtering. A skipped image still uses up its number.
 */
function tracksOf({ name, isForced, representations }: DashSet, place: number): MediaTrack[] {
  return representations.flatMap((representation, index) => {
    const { kind, language, width, height, bandwidth, codecs, mimeType, channels } = representation;
    if (kind === "image") return [];
    // Used only for labels. The track's id is built from positions, so missing or repeated
    // manifest ids can't make two tracks collide.
    const id = representation.id ?? `${index}`;
    return createTrack({
      id: `dash-${kind}-${place}-${index}`,
      kind: kinds[kind],
      label: kind === "video" ? videoLabel(id, height, bandwidth) : name || language || namelessLabel(kind, id),
      url: dashBaseUrl(representation),
      language,
      groupId: `dash-${kind}-${place}`,
      width,
      height,
      bandwidth,
      codecs,
      mimeType,
      isDefault: index === 0,
      channels,
      isForced,
    });
  });
}

/**
 * Without a usable height the id names it, as in "Video a", and the bandwidth is left out.
 * Otherwise 1080 and 8,000,000 give "1080p · 8.0 Mb/s".
 */
function videoLabel(id: string, height: number | null, bandwidth: number | null): string {
  return height === null || height < 1 ? `Video ${id}` : `${height}p${bandwidthSuffix(bandwidth)}`;
}

function namelessLabel(kind: "audio" | "text", id: string): string {
  return `${kind === "audio" ? "Audio" : pick("Subtítulo", "Subtitle")} ${id}`;
}
