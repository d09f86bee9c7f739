import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { requireMember } from "../../../shared/json/read_json.ts";
import { integerOr, listOrEmpty, objectOrEmpty, textOr, textsOf } from "../../../shared/json/value_or_default.ts";
import { nameInAddress } from "../../../shared/web_address.ts";
import { pick } from "../../../ui_kit/index.ts";
import { keptText } from "../kept_texts.ts";

const mediaSourceKinds = ["progressive", "hls", "dash"] as const;
export type MediaSourceKind = (typeof mediaSourceKinds)[number];
const mediaTrackKinds = ["video", "audio", "subtitle"] as const;
export type MediaTrackKind = (typeof mediaTrackKinds)[number];

/** Something to choose for a download. Stored as it is, in this order. */
export interface MediaTrack {
  /** Names it within one analysis. */
  readonly id: string;
  readonly kind: MediaTrackKind;
  readonly label: string;
  /** Empty for the sound inside the video. */
  readonly url: string;
  readonly language: string | null;
  /** Of a video: the group of sounds that belongs to it. */
  readonly groupId: string | null;
  readonly width: number | null;
  readonly height: number | null;
  /** Bits per second. */
  readonly bandwidth: number | null;
  readonly codecs: string | null;
  readonly mimeType: string | null;
  readonly isDefault: boolean;
  /** A subtitle that came with the source, not with its manifest. */
  readonly external: boolean;
  /** Of a sound. */
  readonly channels: number | null;
  /** A subtitle for those who understand the sound: it has only what is foreign to it. */
  readonly isForced: boolean;
}

/** What a source has to offer. Stored as it is, in this order. */
export interface MediaAnalysis {
  /** Of a manifest: after redirects. */
  readonly source: string;
  readonly title: string;
  readonly kind: MediaSourceKind;
  readonly headers: Readonly<Record<string, string>>;
  /** The best first. */
  readonly videoTracks: readonly MediaTrack[];
  readonly audioTracks: readonly MediaTrack[];
  readonly subtitleTracks: readonly MediaTrack[];
  readonly manifest: string | null;
  readonly mimeType: string | null;
  readonly contentLength: number | null;
  readonly durationSeconds: number | null;
  /** Encrypted: it can't be saved as a file. */
  readonly protected: boolean;
  readonly protectionReason: string | null;
}

export function createTrack(
  given: Pick<MediaTrack, "id" | "kind" | "label" | "url"> & Partial<MediaTrack>,
): MediaTrack {
  const { id, kind, label, url, language = null, groupId = null, width = null, height = null } = given;
  const { bandwidth = null, codecs = null, mimeType = null, isDefault = false, external = false } = given;
  const { channels = null, isForced = false } = given;
  const about = {
    language,
    groupId,
    width,
    height,
    bandwidth,
    codecs,
    mimeType,
    isDefault,
    external,
    channels,
    isForced,
  };
  return { id, kind, label, url, ...about };
}

/** Fails for a kind that there isn't; everything else that is missing takes its default. */
export function mediaAnalysisFromJson(value: unknown): MediaAnalysis {
  const json = objectOrEmpty(value);
  return {
    source: textOr(json.source, ""),
    title: textOr(json.title, ""),
    kind: requireMember(mediaSourceKinds, json.kind ?? "progressive", "kind"),
    headers: textsOf(json.headers),
    videoTracks: listOrEmpty(json.videoTracks).map(trackFromJson),
    audioTracks: listOrEmpty(json.audioTracks).map(trackFromJson),
    subtitleTracks: listOrEmpty(json.subtitleTracks).map(trackFromJson),
    manifest: textOr(json.manifest, null),
    mimeType: textOr(json.mimeType, null),
    contentLength: integerOr(json.contentLength, null),
    durationSeconds: typeof json.durationSeconds === "number" ? json.durationSeconds : null,
    protected: json.protected === true,
    protectionReason: textOr(json.protectionReason, null),
  };
}

function trackFromJson(value: unknown): MediaTrack {
  const json = objectOrEmpty(value);
  return {
    id: textOr(json.id, ""),
    kind: requireMember(mediaTrackKinds, json.kind ?? "video", "kind"),
    label: textOr(json.label, ""),
    url: textOr(json.url, ""),
    language: textOr(json.language, null),
    groupId: textOr(json.groupId, null),
    width: integerOr(json.width, null),
    height: integerOr(json.height, null),
    bandwidth: integerOr(json.bandwidth, null),
    codecs: textOr(json.codecs, null),
    mimeType: textOr(json.mimeType, null),
    isDefault: json.isDefault === true,
    external: json.external === true,
    channels: integerOr(json.channels, null),
    isForced: json.isForced === true,
  };
}

/** The title given, else the name of the file. */
export function analysisTitle(title: string | null, source: string): string {
  return title?.trim() || nameInAddress(URL.parse(source)) || "Video";
}

/** Those that can be had from the web; each keeps the number of its place. */
export function externalSubtitleTracks(sources: readonly TarvixSubtitlesSource[]): MediaTrack[] {
  return sources.flatMap(({ name, urls, language, selectedByDefault }, place) => {
    const url = urls?.find((address) => /^https?:/i.test(address));
    if (!url) return [];
    const label = name?.trim() || `${pick("Subtítulo", "Subtitle")} ${place + 1}`;
    const id = `external-subtitle-${place}`;
    return [createTrack({ id, kind: "subtitle", label, url, language, isDefault: selectedByDefault, external: true })];
  });
}

export function originalQuality(id: string, url: string, mimeType: string | null): MediaTrack {
  const label = keptText("originalQuality");
  return createTrack({ id, kind: "video", label, url, mimeType, isDefault: true });
}

export interface SourceDescription {
  readonly source: string;
  readonly title: string | null;
  readonly headers: Readonly<Record<string, string>>;
  readonly mimeType: string | null;
  readonly externalSubtitles: readonly MediaTrack[];
}

/** Of a plain file. */
export function progressiveAnalysis(
  { source, title, headers, mimeType, externalSubtitles }: SourceDescription,
  contentLength: number | null,
): MediaAnalysis {
  return {
    source,
    title: analysisTitle(title, source),
    kind: "progressive",
    headers,
    videoTracks: [originalQuality("progressive-original", source, mimeType)],
    audioTracks: [],
    subtitleTracks: externalSubtitles,
    manifest: null,
    mimeType,
    contentLength,
    durationSeconds: null,
    protected: false,
    protectionReason: null,
  };
}

/** The highest first, then the one with the most bits. */
export function orderVideoTracks(tracks: MediaTrack[]): MediaTrack[] {
  return tracks.sort((a, b) => (b.height ?? 0) - (a.height ?? 0) || (b.bandwidth ?? 0) - (a.bandwidth ?? 0));
}
