import { type CastHttpMode, type CastMediaRequest, requiresGateway } from "../../cast/models/cast_media_request.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { SourceRenewalService } from "../../content_engine/sources/source_renewal.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import { dashType, hlsType } from "../../shared/playlist_types.ts";
import { isServedHere, parseMediaUri } from "./media_uri.ts";
import { mimeTypeForOption } from "./mime_types.ts";
import { castSubtitlesFromOption } from "./subtitle_tracks.ts";

const signingParameters = new Set([
  "token",
  "signature",
  "sig",
  "expires",
  "expire",
  "expiry",
  "policy",
  "key-pair-id",
  "auth",
  "authorization",
  "hdnea",
  "hmac",
]);

/** An address part of this length is a signature. */
const signatureLength = 64;

export function castHttpModeFrom(text: string | null): CastHttpMode {
  const mode = text?.trim().toLowerCase() ?? "";
  if (mode === "standard" || mode === "chrome") return mode;
  return /^chrome[-_]?mobile$/.test(mode) ? "chromeMobile" : "auto";
}

/** Two lines when the option has a name of its own. */
function castTitleLine({ title, nameExtractor, label }: InfoMedia): string {
  const first = title.trim();
  const second = nameExtractor?.trim() || label.trim();
  return second === "" || second.toLowerCase() === first.toLowerCase() ? first : `${first}\n${second}`;
}

/** Whether a receiver could lose a remote source that it reads itself. */
function needsGatewayProxy(option: InfoMedia, uri: URL, mimeType: string): boolean {
  return (
    option.castProxy ??
    (option.renewal !== null ||
      mimeType === hlsType ||
      option.isCaducable === true ||
      [...uri.searchParams.keys()].some((name) => signingParameters.has(name.toLowerCase())) ||
      uri.pathname.split("/").some((part) => part.length >= signatureLength))
  );
}

/** `startPosition` in milliseconds. The option must have been resolved. */
export function buildCastRequest(
  option: InfoMedia,
  startPosition: number,
  progressId: string | null,
): CastMediaRequest {
  const source = option.url ?? "";
  const uri = parseMediaUri(source);
  const isFile = option.sourceType === "file" || uri?.protocol === "file:";
  const mimeType = mimeTypeForOption(option);
  const headers = Object.fromEntries(option.headers ?? []);
  // The torrent engine serves whole films, to everybody
  const isPlain = mimeType !== hlsType && mimeType !== dashType && Object.keys(headers).length === 0;
  const kind = isFile ? "localFile" : isServedHere(uri) && isPlain ? "torrent" : "remote";
  return {
    mediaId: `${progressId ?? "cast-unknown"}-${fnv1a64Hex(source)}`,
    title: castTitleLine(option),
    subtitle: option.subtitle,
    kind,
    url: isFile ? null : (uri?.href ?? null),
    localPath: isFile ? pathOfFileAddress(source) : null,
    mimeType,
    streamFormat: option.videoFormat ?? option.videoExtension,
    headers,
    httpMode: castHttpModeFrom(option.castHttpMode),
    cookieSession: option.castCookieSession,
    skipSsl: option.skipSsl,
    forceGateway: kind === "remote" && uri !== null && (isServedHere(uri) || needsGatewayProxy(option, uri, mimeType)),
    imageUrl: URL.parse(option.image)?.href ?? null,
    startPosition,
    duration: null,
    audioTrackId: null,
    hlsSubtitleTrackId: null,
    disableHlsSubtitles: false,
    hlsSegmentFormat: null,
    hlsVideoSegmentFormat: null,
    subtitles: castSubtitlesFromOption(option),
    metadata: { provider: option.provId, label: option.label, isLive: option.isLive === true },
  };
}

/** Keeps the address of the option that is cast alive; null for none. */
export function setUpCastRenewal(option: InfoMedia | null, renewal: SourceRenewalService): void {
  const url = option?.url?.trim() ?? "";
  if (option && url.startsWith("http") && option.urlOpt.trim() !== "" && option.urlOpt !== option.url) {
    renewal.setSource(option);
  } else renewal.cancelRenewal();
}

/** Whether the receiver may try a source itself that failed through the gateway. The attempt must still be current. */
export function canRetryHlsDirectly(option: InfoMedia, request: CastMediaRequest): boolean {
  return (
    option.castProxy !== true &&
    request.kind === "remote" &&
    !isServedHere(parseMediaUri(request.url ?? "")) &&
    request.mimeType === hlsType &&
    requiresGateway(request)
  );
}
