/*
 * Turns the text of an HLS playlist into the analysis from which a download is chosen. The text is
 * first checked for its kind and its number of lines, then read once; its variants become video
 * tracks and its renditions sounds and subtitles. Which groups already have a default sound is
 * gathered before the renditions are turned into tracks, since that decides whether the sound
 * inside the video is the usual one. Encryption doesn't fail here: it is reported in the result.
 */
import { mostPlaylistLines } from "../../../shared/downloads/playlist_to_save.ts";
import { countHlsLines, isHls } from "../../../shared/hls/hls_lines.ts";
import { type HlsRendition, type HlsVariant, readHls } from "../../../shared/hls/read_hls.ts";
import { log } from "../../../shared/log.ts";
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

/**
 * Holds for the qualities and, separately, for the manifest's sounds and subtitles together.
 * External subtitles aren't counted.
 */
const mostTracks = 256;

/** Of a master playlist with its qualities, or of a media playlist, which is the only one. */
export function analyzeHls(description: SourceDescription, text: string): MediaAnalysis {
  const { source, title, headers, mimeType, externalSubtitles } = description;
  if (!isHls(text)) {
    throw new UnsupportedMediaSourceException(
      "La respuesta no es un manifiesto HLS válido.",
      "The answer is not a valid HLS manifest.",
    );
  }
  // Counted before the text is read, so that an overlong list costs no parsing.
  if (countHlsLines(text) > mostPlaylistLines) throw UnsupportedMediaSourceException.for("too_long");
  const { variants, renditions, isEncrypted, durationSeconds } = readHls(text, source);
  if (variants.length > mostTracks) throw tooManyVariants();
  // Null can be in the set too: sounds without a group are treated as one group of their own.
  const withDefault = new Set(
    renditions.flatMap(({ type, isDefault, group }) => (type === "AUDIO" && isDefault ? group : [])),
  );
  const tracks = renditions.flatMap((rendition) => trackOf(rendition, withDefault) ?? []);
  if (tracks.length > mostTracks) throw tooManyRenditions();
  // Without variants the text is a media playlist, so its own address is the one quality.
  const videoTracks =
    variants.length > 0
      ? variants.map(videoTrackOf)
      : [originalQuality("hls-video-original", source, "application/x-mpegURL")];
  // The video ids were given before the sorting, so they keep the place in the manifest.
  return {
    source,
    title: analysisTitle(title, source),
    kind: "hls",
    headers,
    videoTracks: orderVideoTracks(videoTracks),
    audioTracks: tracks.filter(({ kind }) => kind === "audio"),
    subtitleTracks: [...externalSubtitles, ...tracks.filter(({ kind }) => kind === "subtitle")],
    manifest: text,
    mimeType,
    contentLength: null,
    durationSeconds: durationSeconds > 0 ? durationSeconds : null,
    protected: isEncrypted,
    protectionReason: isEncrypted
      ? pick(
          "El HLS usa segmentos cifrados. Esta versión no guarda contenido protegido.",
          "The HLS stream has encrypted segments. This version doesn't save protected content.",
        )
      : null,
  };
}

/** Null for what is neither sound nor text. A sound without an address is the one inside the video. */
function trackOf(rendition: HlsRendition, groupsWithDefault: ReadonlySet<string | null>): MediaTrack | null {
  const { line, type, url, name, language, group, channels, isForced } = rendition;
  if (type !== "AUDIO" && !(type === "SUBTITLES" && url)) return null;
  // If "Voz" has no address and "Otra" in the same group has DEFAULT=YES, "Voz" isn't made the
  // default; without that mark it is.
  const isUsual = !url && !groupsWithDefault.has(group);
  return createTrack({
    id: `hls-${type.toLowerCase()}-${line}`,
    kind: type === "AUDIO" ? "audio" : "subtitle",
    label: name ?? language ?? type,
    url: url ?? "",
    language,
    groupId: group,
    isDefault: rendition.isDefault || isUsual,
    mimeType: type === "SUBTITLES" ? "text/vtt" : null,
    channels,
    isForced,
  });
}

function videoTrackOf(variant: HlsVariant, place: number): MediaTrack {
  const { width, height, codecs, audioGroup } = variant;
  const declared = variant.averageBandwidth ?? variant.bandwidth;
  const bandwidth = normaliseBandwidth(declared);
  if (declared !== null && bandwidth !== null && declared !== bandwidth) {
    log(`[MediaDownload] HLS corrigió BANDWIDTH improbable: ${declared} -> ${bandwidth} bit/s.`);
  }
  // 1280x720 gives "720p", a width of 640 alone "640px", and neither of them at place 3 "Calidad
  // 4".
  const size = height ? `${height}p` : width ? `${width}px` : `${pick("Calidad", "Quality")} ${place + 1}`;
  return createTrack({
    id: `hls-video-${place}`,
    kind: "video",
    label: size + bandwidthSuffix(bandwidth),
    url: variant.url ?? "",
    groupId: audioGroup,
    width,
    height,
    bandwidth,
    codecs,
    mimeType: "application/x-mpegURL",
  });
}

function tooManyVariants(): UnsupportedMediaSourceException {
  return new UnsupportedMediaSourceException(
    "El manifiesto HLS declara demasiadas calidades de video.",
    "The HLS manifest lists too many video qualities.",
  );
}

function tooManyRenditions(): UnsupportedMediaSourceException {
  return new UnsupportedMediaSourceException(
    "El manifiesto HLS declara demasiadas pistas de audio o subtítulos.",
    "The HLS manifest lists too many audio or subtitle tracks.",
  );
}
