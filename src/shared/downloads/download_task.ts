import { integerOr, listOrEmpty, objectOrEmpty, textOr, textsOf } from "../json/value_or_default.ts";

/** One piece to fetch: a whole file, or a range of its bytes. */
export interface MediaSegment {
  readonly url: string;
  readonly rangeStart: number | null;
  readonly rangeLength: number | null;
}

export function wholeFile(url: string): MediaSegment {
  return { url, rangeStart: null, rangeLength: null };
}

/** How a sound or subtitle is called in the saved film. */
export interface TrackNames {
  readonly name: string | null;
  /** A tag such as "es-419". */
  readonly language: string | null;
  readonly isForced: boolean;
}

export type ResourceRole = "video" | "audio" | "muxSubtitle" | "subtitle";

/** One file that is fetched. */
export interface MediaDownloadResource {
  readonly path: string;
  /** "muxSubtitle" becomes part of the film, "subtitle" stays a file beside it. */
  readonly role: ResourceRole;
  /** What the film takes of it: "all", "video", "audio", "text" or "none". */
  readonly selector: string;
  /** Joined in this order. None for a playlist, nor for a file that is there already. */
  readonly sources: readonly MediaSegment[];
  /** Relative to the folder of the download. */
  readonly fileName: string;
  /** Of an HLS media playlist, after redirects; with `hlsManifest`, its text. */
  readonly hlsPlaylistUrl: string | null;
  readonly hlsManifest: string | null;
  /** 0: unknown. */
  readonly estimatedBytes: number;
  /** Null: nothing is known but what the file itself says. */
  readonly names: TrackNames | null;
}

/** What the native core needs to download one film. Sizes in bytes, 0 when unknown. */
export interface NativeMediaDownloadTask {
  /** The id of the download's record. */
  readonly taskId: string;
  readonly outputPath: string;
  readonly outputFileName: string;
  readonly resources: readonly MediaDownloadResource[];
  readonly headers: Readonly<Record<string, string>>;
  /** Whether the resources are merged into `outputPath`. */
  readonly mux: boolean;
  readonly expectedBytes: number;
  readonly expectedBytesExact: boolean;
  /** Kept for those who read it: certificates are always verified. */
  readonly skipSsl: boolean;
  /** Whether files of an earlier attempt may be kept and continued. */
  readonly reuseExistingArtifacts: boolean;
  readonly previousTotalBytes: number;
  readonly previousDownloadedBytes: number;
}

export function isHlsResource(
  resource: MediaDownloadResource,
): resource is MediaDownloadResource & { hlsPlaylistUrl: string; hlsManifest: string } {
  return Boolean(resource.hlsPlaylistUrl && resource.hlsManifest);
}

/** In the form that is stored and sent. */
export function downloadTaskToJson(task: NativeMediaDownloadTask): Record<string, unknown> {
  return {
    taskId: task.taskId,
    outputPath: task.outputPath,
    outputFileName: task.outputFileName,
    headers: task.headers,
    skipSsl: task.skipSsl,
    expectedBytes: task.expectedBytes,
    expectedBytesExact: task.expectedBytesExact,
    mux: task.mux,
    reuseExistingArtifacts: task.reuseExistingArtifacts,
    previousTotalBytes: task.previousTotalBytes,
    previousDownloadedBytes: task.previousDownloadedBytes,
    artifacts: task.resources.map(resourceToJson),
  };
}

export function downloadTaskFromJson(value: unknown): NativeMediaDownloadTask {
  const json = objectOrEmpty(value);
  return {
    taskId: textOr(json.taskId, ""),
    outputPath: textOr(json.outputPath, ""),
    outputFileName: textOr(json.outputFileName, ""),
    resources: listOrEmpty(json.artifacts).map(resourceFromJson),
    headers: textsOf(json.headers),
    mux: json.mux === true,
    expectedBytes: integerOr(json.expectedBytes, 0),
    expectedBytesExact: json.expectedBytesExact === true,
    skipSsl: json.skipSsl === true,
    reuseExistingArtifacts: json.reuseExistingArtifacts === true,
    previousTotalBytes: integerOr(json.previousTotalBytes, 0),
    previousDownloadedBytes: integerOr(json.previousDownloadedBytes, 0),
  };
}

function resourceToJson(resource: MediaDownloadResource): Record<string, unknown> {
  const { path, role, selector, sources, fileName, hlsPlaylistUrl, hlsManifest, estimatedBytes, names } = resource;
  return {
    path,
    role,
    selector,
    sources: sources.map(({ url, rangeStart, rangeLength }) => ({ url, rangeStart, rangeLength })),
    fileName,
    ...(isHlsResource(resource) ? { hlsPlaylistUrl, hlsManifest } : {}),
    ...(estimatedBytes > 0 ? { estimatedBytes } : {}),
    ...(names ? { names } : {}),
  };
}

function resourceFromJson(value: unknown): MediaDownloadResource {
  const json = objectOrEmpty(value);
  return {
    path: textOr(json.path, ""),
    role: textOr(json.role, "") as ResourceRole,
    selector: textOr(json.selector, "all"),
    sources: listOrEmpty(json.sources).map(segmentFromJson),
    fileName: textOr(json.fileName, ""),
    hlsPlaylistUrl: textOr(json.hlsPlaylistUrl, null),
    hlsManifest: textOr(json.hlsManifest, null),
    estimatedBytes: integerOr(json.estimatedBytes, 0),
    names: json.names ? namesFromJson(json.names) : null,
  };
}

function namesFromJson(value: unknown): TrackNames {
  const { name, language, isForced } = objectOrEmpty(value);
  return { name: textOr(name, null), language: textOr(language, null), isForced: isForced === true };
}

function segmentFromJson(value: unknown): MediaSegment {
  const { url, rangeStart, rangeLength } = objectOrEmpty(value);
  return { url: textOr(url, ""), rangeStart: integerOr(rangeStart, null), rangeLength: integerOr(rangeLength, null) };
}
