import { isEncrypted, secondsOf, splitTag } from "../../../shared/downloads/hls_segments.ts";
import { parseHlsAttributes } from "../../../shared/hls_lines.ts";
import { log } from "../../../shared/log.ts";
import { webAddress } from "../../../shared/web_address.ts";
import { pick } from "../../../ui_kit/index.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { bandwidthSuffix, normaliseBandwidth } from "./bit_rates.ts";
import {
  analysisTitle,
  createTrack,
  type MediaAnalysis,
  type MediaTrack,
  orderVideoTracks,
  originalQuality,
  type SourceDescription,
} from "./media_analysis.ts";

const mostLines = 500_000;
const mostTracks = 256;

type Attributes = ReadonlyMap<string, string>;

/** One by one, empty ones too. */
export function* hlsManifestLines(text: string): Generator<string> {
  let number = 0;
  for (let at = 0; at < text.length; ) {
    if (++number > mostLines) throw UnsupportedMediaSourceException.for("too_long");
    const end = text.indexOf("\n", at);
    const line = text.slice(at, end < 0 ? undefined : end);
    yield line.endsWith("\r") ? line.slice(0, -1) : line;
    at = end < 0 ? text.length : end + 1;
  }
}

/** Of a master playlist with its qualities, or of a media playlist, which is the only one. */
export function analyzeHls(description: SourceDescription, text: string): MediaAnalysis {
  const { source, title, headers, mimeType, externalSubtitles } = description;
  if (!text.trimStart().startsWith("#EXTM3U")) {
    throw new UnsupportedMediaSourceException(
      "La respuesta no es un manifiesto HLS válido.",
      "The answer is not a valid HLS manifest.",
    );
  }
  const videoTracks: MediaTrack[] = [];
  const renditions: MediaTrack[] = [];
  let pending: Attributes | null = null;
  let encrypted = false;
  let durationSeconds = 0;
  let number = 0;
  for (const raw of hlsManifestLines(text)) {
    number++;
    const line = raw.trim();
    if (line === "") continue;
    if (pending && !line.startsWith("#")) {
      videoTracks.push(variantOf(line, pending, videoTracks.length, source));
      pending = null;
      continue;
    }
    const [tag, value] = splitTag(line);
    if (tag === "#EXT-X-KEY") encrypted ||= isEncrypted(value);
    else if (tag === "#EXTINF") durationSeconds += secondsOf(value);
    else if (tag === "#EXT-X-STREAM-INF") pending = parseHlsAttributes(value);
    else if (tag === "#EXT-X-MEDIA") {
      const rendition = renditionOf(parseHlsAttributes(value), number, source);
      if (!rendition) continue;
      if (renditions.length === mostTracks) throw tooManyRenditions();
      renditions.push(rendition);
    }
  }
  if (videoTracks.length === 0) {
    videoTracks.push(originalQuality("hls-video-original", source, "application/x-mpegURL"));
  }
  return {
    source,
    title: analysisTitle(title, source),
    kind: "hls",
    headers,
    videoTracks: orderVideoTracks(videoTracks),
    audioTracks: renditions.filter(({ kind }) => kind === "audio"),
    subtitleTracks: [...externalSubtitles, ...renditions.filter(({ kind }) => kind === "subtitle")],
    manifest: text,
    mimeType,
    contentLength: null,
    durationSeconds: durationSeconds > 0 ? durationSeconds : null,
    protected: encrypted,
    protectionReason: encrypted
      ? pick(
          "El HLS usa segmentos cifrados. Esta versión no guarda contenido protegido.",
          "The HLS stream has encrypted segments. This version doesn't save protected content.",
        )
      : null,
  };
}

/** Null for what comes inside the video, or is neither sound nor text. */
function renditionOf(attributes: Attributes, line: number, base: string): MediaTrack | null {
  const type = (attributes.get("TYPE") ?? "").toUpperCase();
  const uri = attributes.get("URI");
  const url = uri && webAddress(uri, base)?.href;
  if (!url || (type !== "AUDIO" && type !== "SUBTITLES")) return null;
  const language = attributes.get("LANGUAGE") ?? null;
  return createTrack({
    id: `hls-${type.toLowerCase()}-${line}`,
    kind: type === "AUDIO" ? "audio" : "subtitle",
    label: attributes.get("NAME") ?? language ?? type,
    url,
    language,
    groupId: attributes.get("GROUP-ID") ?? null,
    isDefault: attributes.get("DEFAULT")?.toUpperCase() === "YES",
    mimeType: type === "SUBTITLES" ? "text/vtt" : null,
  });
}

function variantOf(line: string, attributes: Attributes, place: number, base: string): MediaTrack {
  if (place === mostTracks) {
    throw new UnsupportedMediaSourceException(
      "El manifiesto HLS declara demasiadas calidades de video.",
      "The HLS manifest lists too many video qualities.",
    );
  }
  const sizes = (attributes.get("RESOLUTION") ?? "").split("x");
  const width = integer(sizes[0]);
  const height = sizes.length === 2 ? integer(sizes[1]) : null;
  const declared = integer(attributes.get("AVERAGE-BANDWIDTH") ?? attributes.get("BANDWIDTH"));
  const bandwidth = normaliseBandwidth(declared);
  if (declared !== null && bandwidth !== null && declared !== bandwidth) {
    log(`[MediaDownload] HLS corrigió BANDWIDTH improbable: ${declared} -> ${bandwidth} bit/s.`);
  }
  const size = height ? `${height}p` : width ? `${width}px` : `${pick("Calidad", "Quality")} ${place + 1}`;
  return createTrack({
    id: `hls-video-${place}`,
    kind: "video",
    label: size + bandwidthSuffix(bandwidth),
    url: webAddress(line, base)?.href ?? "",
    groupId: attributes.get("AUDIO") ?? null,
    width,
    height,
    bandwidth,
    codecs: attributes.get("CODECS") ?? null,
    mimeType: "application/x-mpegURL",
  });
}

function integer(text = ""): number | null {
  return /^\s*\d+\s*$/.test(text) ? Number(text) : null;
}

function tooManyRenditions(): UnsupportedMediaSourceException {
  return new UnsupportedMediaSourceException(
    "El manifiesto HLS declara demasiadas pistas de audio o subtítulos.",
    "The HLS manifest lists too many audio or subtitle tracks.",
  );
}
