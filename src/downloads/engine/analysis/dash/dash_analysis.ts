import { childrenOf, localName, type XmlElement } from "../../../../shared/xml/read_xml.ts";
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
import {
  type DashSet,
  type DashTrackKind,
  dashTrackKind,
  integerAttribute,
  parseIsoDuration,
  readDashDocument,
  representationBase,
} from "./dash_document.ts";

const kinds = { video: "video", audio: "audio", text: "subtitle" } as const;

export function analyzeDashManifest(description: SourceDescription, text: string): MediaAnalysis {
  const { source, title, headers, mimeType, externalSubtitles } = description;
  const { root, sets } = readDashDocument(text, source);
  const tracks = sets.flatMap(tracksOf);
  const videoTracks = orderVideoTracks(tracks.filter(({ kind }) => kind === "video"));
  if (videoTracks.length === 0) {
    throw new UnsupportedMediaSourceException(
      "El manifiesto DASH no contiene una pista de video.",
      "The DASH manifest has no video track.",
    );
  }
  const isProtected = sets.some(({ element }) => childrenOf(element, "ContentProtection").some(isDrmMarker));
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
    durationSeconds: parseIsoDuration(root.attributes.mediaPresentationDuration),
    protected: isProtected,
    protectionReason: isProtected
      ? pick(
          "El manifiesto DASH declara protección/DRM y no se puede descargar como archivo normal.",
          "The DASH manifest declares protection/DRM and can't be downloaded as an ordinary file.",
        )
      : null,
  };
}

function isDrmMarker({ attributes }: XmlElement): boolean {
  if (attributes.schemeIdUri?.trim()) return true;
  return Object.keys(attributes).some((name) => localName(name).toLowerCase().includes("default_kid"));
}

function tracksOf(set: DashSet, place: number): MediaTrack[] {
  const { contentType, mimeType, codecs } = set.element.attributes;
  const setKind = dashTrackKind(contentType, mimeType, codecs);
  const label = childrenOf(set.element, "Label")[0]?.text.trim() ?? "";
  return set.representations.flatMap((representation, index) => {
    const about = { ...set.element.attributes, ...representation.attributes };
    // Small pictures for the time line are neither sound nor text
    if (about.mimeType?.startsWith("image/")) return [];
    const kind = dashTrackKind(representation.attributes.contentType ?? setKind, about.mimeType, about.codecs);
    const height = integerAttribute(representation, "height") ?? integerAttribute(set.element, "height");
    const width = integerAttribute(representation, "width") ?? integerAttribute(set.element, "width");
    const bandwidth = integerAttribute(representation, "bandwidth") ?? integerAttribute(set.element, "bandwidth");
    const id = representation.attributes.id ?? `${index}`;
    return createTrack({
      id: `dash-${kind}-${place}-${index}`,
      kind: kinds[kind],
      label: kind === "video" ? videoLabel(id, height, bandwidth) : label || about.lang || namelessLabel(kind, id),
      url: representationBase(set, representation),
      language: about.lang ?? null,
      groupId: `dash-${kind}-${place}`,
      width,
      height,
      bandwidth,
      codecs: about.codecs ?? null,
      mimeType: about.mimeType ?? null,
      isDefault: index === 0,
    });
  });
}

function videoLabel(id: string, height: number | null, bandwidth: number | null): string {
  return height === null || height < 1 ? `Video ${id}` : `${height}p${bandwidthSuffix(bandwidth)}`;
}

function namelessLabel(kind: DashTrackKind, id: string): string {
  return `${kind === "audio" ? "Audio" : pick("Subtítulo", "Subtitle")} ${id}`;
}
