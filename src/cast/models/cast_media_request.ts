type CastMediaKind = "remote" | "localFile" | "torrent";
export type CastHttpMode = "auto" | "standard" | "chrome" | "chromeMobile";

/** A subtitle file for a receiver. */
export interface CastSubtitleTrack {
  readonly url: string;
  readonly label: string;
  readonly language: string;
  readonly mimeType: string;
  readonly isDefault: boolean;
  /** Named like another video than the film, so that only the user chooses it. */
  readonly isOfOtherVideo?: boolean;
}

export function defaultSubtitleTrack(tracks: readonly CastSubtitleTrack[]): CastSubtitleTrack | null {
  return tracks.find((track) => track.isDefault) ?? null;
}

/** What a receiver is to play. Times in milliseconds. Its headers and cookies are secret. */
export interface CastMediaRequest {
  readonly mediaId: string;
  readonly title: string;
  readonly kind: CastMediaKind;
  /** What the receiver reads. */
  readonly url: string | null;
  readonly localPath: string | null;
  readonly mimeType: string;
  readonly streamFormat: string | null;
  readonly hlsSegmentFormat: string | null;
  readonly hlsVideoSegmentFormat: string | null;
  readonly headers: Readonly<Record<string, string>>;
  readonly httpMode: CastHttpMode;
  readonly cookieSession: string | null;
  /** Carried along; certificates are always verified. */
  readonly skipSsl: boolean;
  readonly forceGateway: boolean;
  readonly imageUrl: string | null;
  /** The second line on the receiver. */
  readonly subtitle: string | null;
  readonly duration: number | null;
  readonly startPosition: number;
  readonly audioTrackId: string | null;
  readonly hlsSubtitleTrackId: string | null;
  readonly disableHlsSubtitles: boolean;
  readonly subtitles: readonly CastSubtitleTrack[];
  readonly metadata: Readonly<Record<string, unknown>>;
}

type Given = Pick<CastMediaRequest, "mediaId" | "title" | "kind" | "mimeType"> & Partial<CastMediaRequest>;

/** From its beginning, with whatever sound and subtitles the film has. */
export function createCastRequest(given: Given): CastMediaRequest {
  return {
    url: null,
    localPath: null,
    streamFormat: null,
    hlsSegmentFormat: null,
    hlsVideoSegmentFormat: null,
    headers: {},
    httpMode: "auto",
    cookieSession: null,
    skipSsl: false,
    forceGateway: false,
    imageUrl: null,
    subtitle: null,
    duration: null,
    startPosition: 0,
    audioTrackId: null,
    hlsSubtitleTrackId: null,
    disableHlsSubtitles: false,
    subtitles: [],
    metadata: {},
    ...given,
  };
}

/** Null clears a track; what is missing stays. */
type CastRequestChanges = Partial<
  Pick<
    CastMediaRequest,
    | "url"
    | "mimeType"
    | "subtitles"
    | "headers"
    | "startPosition"
    | "hlsSegmentFormat"
    | "hlsVideoSegmentFormat"
    | "forceGateway"
    | "audioTrackId"
    | "hlsSubtitleTrackId"
    | "disableHlsSubtitles"
  >
>;

export function copyCastRequest(request: CastMediaRequest, changes: CastRequestChanges): CastMediaRequest {
  return { ...request, ...changes };
}

/** Whether the receiver can't read the source itself. */
export function requiresGateway(request: CastMediaRequest): boolean {
  return (
    request.kind !== "remote" ||
    request.forceGateway ||
    Object.keys(request.headers).length > 0 ||
    request.audioTrackId !== null ||
    request.hlsSubtitleTrackId !== null ||
    request.disableHlsSubtitles ||
    request.subtitles.length > 0
  );
}
