/*
 * Asks the core's LAN gateway to offer a media source and its subtitles at addresses a receiver
 * can fetch, and keeps the page's record of the sessions this creates. Each command goes through
 * one numbered request and answer path, and the same response stream also brings unasked notices
 * about open sessions. Opening a session leases local files, exposes the source, then starts the
 * platform guard; a failure on the way undoes the steps already taken. Ending one closes its
 * leases, and the guard follows a little later if no other session is open.
 */
import { BroadcastStream } from "../../cast/models/broadcast_stream.ts";
import type { CastDevice } from "../../cast/models/cast_device.ts";
import { CastFailure } from "../../cast/models/cast_failure.ts";
import type { CastGatewaySession } from "../../cast/models/cast_gateway_session.ts";
import type { CastMediaRequest, CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { EventStream } from "../../cast/models/cast_protocol_controller.ts";
import type { CastGatewayTrack, CastSenderGateway } from "../../cast/models/cast_services.ts";
import { castFailure } from "../../cast/models/read_failure.ts";
import { PendingRequestTable, SignalTimeoutError, send, signalStream } from "../../core_bridge/index.ts";
import {
  type SharedMediaManifestCache,
  sharedManifests,
} from "../../downloads/engine/analysis/shared_manifest_cache.ts";
import { toBase64 } from "../../shared/bytes/base64.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { isJsonObject, type JsonObject, parseJsonOrNull } from "../../shared/json/ordered_json.ts";
import { listOrEmpty, objectOrEmpty, textOr } from "../../shared/json/value_or_default.ts";
import { log } from "../../shared/log.ts";
import type { FromCore } from "../../shared/messages/index.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { webAddress } from "../../shared/web_address.ts";
import { pick } from "../../ui_kit/index.ts";
import { isHlsRequest } from "../media/mime_types.ts";
import { GatewayGuard } from "./gateway_guard.ts";
import { closeLeases, leaseLocalFile } from "./local_file_lease.ts";

/** The origin of a source refused the gateway. */
export interface OriginAuthorizationFailure {
  readonly statusCode: number;
  readonly message: string;
}

/** Absent formats are null. */
export interface HlsTrackInspection {
  readonly audioTracks: readonly CastGatewayTrack[];
  readonly subtitleTracks: readonly CastGatewayTrack[];
  readonly hlsSegmentFormat: string | null;
  readonly hlsVideoSegmentFormat: string | null;
}

const answerTimeoutMs = 35_000;

/**
 * Stands for "nothing to inspect" and is returned without asking the core.
 */
export const noTracks: HlsTrackInspection = {
  audioTracks: [],
  subtitleTracks: [],
  hlsSegmentFormat: null,
  hlsVideoSegmentFormat: null,
};

/** The page's end of the gateway that passes sources on to receivers. One for the whole application. */
export class CastGateway implements CastSenderGateway {
  readonly #manifests: SharedMediaManifestCache;
  readonly #commands = new PendingRequestTable(signalStream("CastGatewayResponse"), answerTimeoutMs);
  /**
   * Sessions count as in use while their id is here. Notices about other ids are ignored.
   */
  readonly #openSessions = new Set<string>();
  /**
   * Leases of local files by session. An entry is removed before its leases are closed, so ending
   * a session twice doesn't close them twice.
   */
  readonly #leases = new Map<string, readonly string[]>();
  readonly #guard = new GatewayGuard();
  readonly #failures = new BroadcastStream<OriginAuthorizationFailure>();

  constructor(manifests = sharedManifests) {
    this.#manifests = manifests;
    // Sees the answers to commands as well; the handler tells them from notices by their request
    // number.
    signalStream("CastGatewayResponse").listen((answer) => this.#takeNotice(answer));
  }

  get originAuthorizationFailures(): EventStream<OriginAuthorizationFailure> {
    return this.#failures;
  }

  /** While it is, the application goes on without its window. */
  get isActive(): boolean {
    // Stays true after the last session has ended, for as long as the guard waits to stop.
    return this.#isInUse || this.#guard.isActive;
  }

  get #isInUse(): boolean {
    return this.#openSessions.size > 0;
  }

  async openGatewaySession(request: CastMediaRequest, receiver: CastDevice): Promise<CastGatewaySession> {
    // Comes before the first await, so the guard hears of the new session while the source is
    // still being exposed and the id isn't yet among the open ones.
    this.#guard.keep();
    let session: CastGatewaySession | null = null;
    try {
      session = await this.exposeSource(request, receiver);
      await this.#guard.start({ mediaTitle: request.title, receiverName: receiver.name });
      return session;
    } catch (error) {
      // The session exists when it was the guard that failed, and must then be released. When
      // exposing failed, that method has already cleaned up after itself.
      if (session) await this.#drop(session.sessionId);
      // Other open sessions still need the guard. A failure to stop it is swallowed so that the
      // caller gets the original error.
      if (!this.#isInUse) await this.#guard.stop().catch(() => {});
      throw error;
    }
  }

  /**
   * Takes up a session that already exists. It is recorded before the core is asked, so it counts
   * as in use at once and its notices are accepted. If the core refuses, the session is ended here
   * too; the caller gets no error, just a later change of state.
   */
  adoptGatewaySession(session: CastGatewaySession): void {
    const { sessionId } = session;
    this.#note(session);
    this.#guard.adopt();
    this.sendGatewayCommand("adopt", { sessionId }).catch((error) => {
      log(`The gateway has ended a session: ${error}`);
      return this.#end(sessionId);
    });
  }

  /** The receiver plays on by itself; its session ends once it asks for nothing more. */
  async leaveGatewaySession(sessionId: string): Promise<void> {
    // The id and the leases are kept on purpose: the receiver may still be reading the files. A
    // "sessionExpired" notice cleans up later.
    await this.sendGatewayCommand("leave", { sessionId });
  }

  async releaseGatewaySession(sessionId: string): Promise<void> {
    try {
      // The page's record and leases go even when the core refuses or doesn't answer; the error
      // still reaches the caller afterwards.
      await this.sendGatewayCommand("release", { sessionId });
    } finally {
      await this.#end(sessionId);
    }
  }

  async renewGatewaySource(
    sessionId: string,
    url: string,
    headers: Readonly<Record<string, string>> | null,
  ): Promise<string> {
    // Null headers are left out of the command altogether, which differs from sending an empty
    // set. A refusal throws, while an answer without a status reads as "failed".
    const answer = await this.sendGatewayCommand("renew", { sessionId, source: url, ...(headers && { headers }) });
    return textOr(answer.status, "failed");
  }

  /** Of an HLS source; other sources have none. */
  async inspectHlsTracks(request: CastMediaRequest): Promise<HlsTrackInspection> {
    // Local files are excluded even if they are HLS, and a blank address would give the core
    // nothing to read.
    if (!isHlsRequest(request) || request.kind === "localFile" || !request.url?.trim()) return noTracks;
    const answer = await this.sendGatewayCommand("inspectHlsTracks", this.#sourceArgs(request, request.url));
    return {
      audioTracks: tracksOf(answer.audioTracks, "Audio"),
      subtitleTracks: tracksOf(answer.subtitleTracks, "Subtitles"),
      ...segmentFormatsOf(answer),
    };
  }

  /** Fails when the gateway can't read a remote source. Others need no such test. */
  async preflightRemoteSource(request: CastMediaRequest): Promise<void> {
    if (request.kind !== "remote") return;
    if (!request.url?.trim()) throw castFailure("loadFailed", "The remote media source is empty.");
    await this.sendGatewayCommand("preflight", this.#sourceArgs(request, request.url));
  }

  /**
   * Creates and records a session without touching the guard, so a caller that needs the guard
   * opens one through openGatewaySession instead. For a DLNA receiver the returned subtitles are
   * renamed and typed as SubRip.
   */
  async exposeSource(request: CastMediaRequest, receiver: CastDevice): Promise<CastGatewaySession> {
    const address = request.kind === "localFile" ? request.localPath : request.url;
    if (!address) throw gatewayFailure("The media source is empty.");
    const { provider = "", label = "" } = request.metadata;
    log(`CAST gateway exposing provider="${provider}" label="${label}" kind=${request.kind} origin=${siteOf(address)}`);
    // Filled by each lease call as it succeeds. If the second of three files fails, the first is
    // already in the list and gets closed below.
    const leases: string[] = [];
    let sessionId: string | null = null;
    try {
      const source = request.kind === "localFile" ? await leaseLocalFile(address, leases) : address;
      // The general source arguments are spread first, because the receiver's address and the
      // choice to inspect HLS must replace the defaults in them. Web subtitles are sent as
      // addresses, the others as leased files under their names.
      const answer = await this.sendGatewayCommand("expose", {
        ...this.#sourceArgs(request, source),
        remoteSubtitles: request.subtitles.map(({ url }) => url).filter((url) => webAddress(url)),
        localResources: await this.#localSubtitles(request.subtitles, leases),
        subtitleLanguages: languagesOf(request.subtitles),
        receiverAddress: receiver.address ?? "",
        inspectHls: receiver.protocol === "googleCast",
        audioTrackId: request.audioTrackId ?? "",
        hlsSubtitleTrackId: request.hlsSubtitleTrackId ?? "",
        disableHlsSubtitles: request.disableHlsSubtitles,
        hlsSegmentFormat: request.hlsSegmentFormat ?? "",
        hlsVideoSegmentFormat: request.hlsVideoSegmentFormat ?? "",
      });
      // Declared outside the block so that an answer with an id but no address can still be
      // released in the catch.
      sessionId = textOr(answer.sessionId, null);
      const url = textOr(answer.url, null);
      if (!sessionId || !url) throw gatewayFailure("The LAN gateway returned an invalid session.");
      const base = textOr(answer.resourceBaseUrl, url);
      // The index has to be the place in the full list, as it was when the local files were named.
      // With a web track first and a local one second, the local one is "subtitle-1" in both.
      const subtitles = request.subtitles.map((track, index) => {
        const url = resourceUrl(base, track, index);
        // Renderers read no other kind
        return receiver.protocol === "dlna"
          ? { ...track, url: `${url}.srt`, mimeType: "application/x-subrip" }
          : { ...track, url };
      });
      const session = {
        sessionId,
        url,
        subtitles,
        gatewayMimeType: textOr(answer.gatewayMimeType, null),
        ...segmentFormatsOf(answer),
        leases,
      };
      // From here on the session's entry owns the leases, and ending the session closes them.
      this.#note(session);
      return session;
    } catch (error) {
      // Releasing comes first, so the core stops serving the files before their leases are closed.
      // The session may not be recorded yet, in which case dropping it finds no leases and the
      // next line closes them.
      if (sessionId) await this.#drop(sessionId);
      await closeLeases(leases);
      throw error;
    }
  }

  /** Answers what the core tells; fails with a `CastFailure`. */
  async sendGatewayCommand(command: string, args: JsonObject): Promise<JsonObject> {
    // Made before the request is registered, so arguments that can't be turned into JSON fail
    // without leaving a pending number behind.
    const argsJson = JSON.stringify(args);
    const sent = this.#commands.request((id) =>
      send("CastGatewayCommand", { requestId: BigInt(id), command, argsJson }),
    );
    const { ok, errorCode, message, payloadJson } = await sent.catch((error) => {
      // Only silence is translated; anything else that breaks the request is passed on unchanged.
      if (!(error instanceof SignalTimeoutError)) throw error;
      throw castFailure("timeout", "The LAN gateway did not answer in time.");
    });
    if (!ok) throw gatewayFailure(message, errorCode);
    return objectOrEmpty(parseJsonOrNull(payloadJson));
  }

  #note({ sessionId, leases }: CastGatewaySession): void {
    this.#openSessions.add(sessionId);
    this.#leases.set(sessionId, leases);
  }

  /** Comes without having been asked for. */
  #takeNotice({ requestId, errorCode, message, payloadJson }: FromCore["CastGatewayResponse"]): void {
    // Commands are numbered from 1, so 0 marks a notice that belongs to none of them.
    if (requestId !== 0n) return;
    const { sessionId, statusCode } = objectOrEmpty(parseJsonOrNull(payloadJson));
    // A notice can arrive after its session was released; acting on it would set off the guard's
    // delayed stop again.
    if (typeof sessionId !== "string" || !this.#openSessions.has(sessionId)) return;
    if (errorCode === "sessionExpired") void this.#end(sessionId);
    // The session stays open and its leases stay held; listeners decide what follows.
    if (errorCode === "originAuthorizationFailed" && typeof statusCode === "number") {
      this.#failures.emit({ statusCode, message });
    }
  }

  /** Holds headers and cookies. */
  #sourceArgs(request: CastMediaRequest, source: string): JsonObject {
    // The empty receiver address and the HLS inspection suit the commands that ask about a source
    // without a receiver. Only a torrent changes its name on the way; the other kinds are sent as
    // they are.
    return {
      source,
      sourceKind: request.kind === "torrent" ? "torrentProxy" : request.kind,
      headers: request.headers,
      receiverAddress: "",
      mimeType: request.mimeType,
      isHls: isHlsRequest(request),
      inspectHls: true,
      httpMode: request.httpMode,
      impersonationProfile: "chrome-mobile",
      cookieSession: request.cookieSession ?? "",
      skipSsl: request.skipSsl,
      ...this.#knownManifest(request),
    };
  }

  /** Spares the gateway a request, but never with cookies that could make it another answer. */
  #knownManifest(request: CastMediaRequest): JsonObject {
    const { kind, url, headers, skipSsl, cookieSession } = request;
    // Headers and the TLS setting are part of the lookup, but the cookie session is not, so a
    // request that has one can't be matched and goes without.
    if (kind !== "remote" || !url || cookieSession?.trim() || !isHlsRequest(request)) return {};
    const entry = this.#manifests.getSharedManifest({ url, headers, skipSsl });
    if (entry?.kind !== "hls") return {};
    log(`CAST gateway reusing ${entry.manifest.length} manifest characters from shared media analysis.`);
    // A playlist may hold relative addresses, which resolve against the address it was finally
    // read from, so that goes along with the text.
    return { preloadedManifest: entry.manifest, preloadedManifestUrl: entry.finalUrl };
  }

  async #localSubtitles(tracks: readonly CastSubtitleTrack[], leases: string[]): Promise<Record<string, string>> {
    const resources: Record<string, string> = {};
    for (const [index, { url }] of tracks.entries()) {
      // Keeps the index of the full list, so numbers may have gaps: a web track between two local
      // ones leaves "subtitle-0" and "subtitle-2".
      if (!webAddress(url)) resources[`subtitle-${index}`] = await leaseLocalFile(pathOfFileAddress(url), leases);
    }
    return resources;
  }

  /** Of a session that never came to be used. */
  async #drop(sessionId: string): Promise<void> {
    // A failed release is ignored because the caller is already about to throw the error that
    // matters. The guard is left to the caller as well.
    await this.sendGatewayCommand("release", { sessionId }).catch(() => {});
    await this.#forget(sessionId);
  }

  async #end(sessionId: string): Promise<void> {
    await this.#forget(sessionId);
    // Passes a check rather than a value, since a new session may have opened by the time the
    // delay is over.
    if (!this.#isInUse) this.#guard.stopSoon(() => this.#isInUse);
  }

  async #forget(sessionId: string): Promise<void> {
    // The record is cleared before anything is awaited, so an overlapping call for the same id
    // finds no leases and the session no longer counts as in use.
    this.#openSessions.delete(sessionId);
    const leases = this.#leases.get(sessionId) ?? [];
    this.#leases.delete(sessionId);
    await closeLeases(leases);
  }
}

/**
 * By the error code of the gateway's answer. Codes that aren't here share one general sentence,
 * while the English text stays specific.
 */
const spanishReasons = new Map([
  ["localTranscodeRequired", "El receptor no conoce el códec de este video."],
  ["originAuthorizationFailed", "La fuente ya no permite el acceso."],
  ["notMedia", "La fuente no contiene un video que se pueda leer."],
]);

/** `message` is the gateway's own, in English. */
function gatewayFailure(message: string, cause?: string): CastFailure {
  const spanish = spanishReasons.get(cause ?? "") ?? "No se pudo leer la fuente.";
  return new CastFailure("gatewayFailed", pick(spanish, message), { cause });
}

function segmentFormatsOf({ hlsSegmentFormat, hlsVideoSegmentFormat }: JsonObject) {
  return {
    hlsSegmentFormat: textOr(hlsSegmentFormat, null),
    hlsVideoSegmentFormat: textOr(hlsVideoSegmentFormat, null),
  };
}

/**
 * A track without an id can't be chosen later and is dropped. One with just the id "2" becomes
 * label "Audio" or "Subtitles", language "und" and not the default.
 */
function tracksOf(value: unknown, otherLabel: string): readonly CastGatewayTrack[] {
  return listOrEmpty(value)
    .filter(isJsonObject)
    .map(({ id, label, language, isDefault }) => ({
      id: textOr(id, ""),
      label: textOr(label, otherLabel),
      language: textOr(language, "und"),
      isDefault: isDefault === true,
    }))
    .filter(({ id }) => id !== "");
}

/** Where the receiver gets a subtitle from. */
function resourceUrl(base: string, track: CastSubtitleTrack, index: number): string {
  const address = new URL(base);
  // Extends the path alone, so a query in the base stays behind it. A base path "/s" with a local
  // track at index 1 gives "/s/l/subtitle-1".
  address.pathname += `/${webAddress(track.url) ? "r" : "l"}/${resourceName(track, index)}`;
  return address.href;
}

function resourceName({ url }: CastSubtitleTrack, index: number): string {
  if (!webAddress(url)) return `subtitle-${index}`;
  // The URL-safe alphabet without padding keeps the whole address in one path segment; a plain "/"
  // from Base64 would split it.
  return toBase64(new TextEncoder().encode(url)).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

/** By the names of the resources. Tells in which letters a text is written. */
function languagesOf(tracks: readonly CastSubtitleTrack[]): Record<string, string> {
  // Uses the same names as the resource addresses, so the core can match the two. Tracks whose
  // language can't be told are left out, and two with the same web address share one entry, the
  // later one winning.
  const languages = tracks.map((track, index) => {
    return [resourceName(track, index), languageOfTrack(track.language, track.label)] as const;
  });
  return Object.fromEntries(languages.filter((entry): entry is [string, string] => entry[1] !== null));
}

/** The rest of an address may be secret. */
function siteOf(address: string): string {
  // Keeps scheme, host and port for the log. Paths, queries and local file names are left out.
  return webAddress(address)?.origin ?? "this device";
}
