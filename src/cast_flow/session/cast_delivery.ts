import { type CastMediaRequest, copyCastRequest, requiresGateway } from "../../cast/models/cast_media_request.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { type HlsTrackInspection, noTracks } from "../gateway/cast_gateway.ts";
import { parseMediaUri } from "../media/media_uri.ts";
import type { CastAttempt, CastAttempts } from "./cast_attempts.ts";
import type { CastMessages } from "./cast_messages.ts";
import type { CastParts, TrackQuestion } from "./cast_parts.ts";
import type { CastProgress } from "./cast_progress.ts";
import type { CastReceiver } from "./cast_receiver.ts";
import type { LocalPlace } from "./local_playback.ts";
import { castStartPlace, fromBeginning, type StartPlace } from "./start_place.ts";
import type { StatusBoard } from "./status_board.ts";

export interface DeliveryParts extends CastParts {
  readonly receiver: CastReceiver;
  readonly attempts: CastAttempts;
  readonly progress: CastProgress;
  readonly statuses: StatusBoard;
  readonly messages: CastMessages;
}

/** The steps on the way to the receiver that every kind of film takes. */
export class CastDelivery {
  readonly #parts: DeliveryParts;
  /** The receiver's sessions in which the user was told that this device passes the film on. */
  #noticedSession: number | null = null;

  constructor(parts: DeliveryParts) {
    this.#parts = parts;
  }

  /** Ends what plays on this device. `address`: of something that belongs to no title. */
  async startPlaceOf(progressId: string | null, address: string | null = null): Promise<StartPlace> {
    const { localPlayback, progress } = this.#parts;
    const local = await localPlayback.handOver();
    await progress.save();
    if (progressId === null || !find("appStateController").seekOpt.peek()) return fromBeginning;
    const isMeant = (place: LocalPlace) =>
      place.progressId === null ? isSameAddress(place.address, address) : place.progressId === progressId;
    // Once the receiver has played it, it is further on than the player here
    const isLocalNewer = local !== null && isMeant(local) && !progress.hasPlayed(progressId);
    return castStartPlace(await find("persistentBox").readProgress(progressId), isLocalNewer ? local : null);
  }

  /** The request with the tracks that the user chose; null when the user doesn't want to cast after all. */
  async chooseCastTracks(
    request: CastMediaRequest,
    signal: AbortSignal,
    item: ItemBox | null = null,
  ): Promise<CastMediaRequest | null> {
    if (request.kind === "remote" && !find("appStateController").castTrackSelectionOpt.peek()) {
      log("CAST track picker skipped for remote source (setting disabled)");
      return request;
    }
    const { audioTracks, subtitleTracks, hlsSegmentFormat, hlsVideoSegmentFormat } = await this.#inspect(request);
    log(
      `CAST tracks inspected audio=${audioTracks.length} subtitles=${subtitleTracks.length}; opening the track sheet`,
    );
    const { subtitles } = request;
    const chosen = await this.pickTracks({ subtitles, audioTracks, hlsSubtitleTracks: subtitleTracks, item, signal });
    if (!chosen) return null;
    const { audioTrackId, hlsSubtitleTrackId, disableHlsSubtitles } = chosen;
    return copyCastRequest(request, {
      ...{ subtitles: chosen.subtitles, audioTrackId, hlsSubtitleTrackId, disableHlsSubtitles },
      ...{ hlsSegmentFormat, hlsVideoSegmentFormat },
    });
  }

  pickTracks(question: Omit<TrackQuestion, "protocol">) {
    const { tracks, receiver } = this.#parts;
    return tracks.pickCastTracks({
      ...question,
      protocol: receiver.session.peek().protocol,
    });
  }

  /**
   * Ends when the receiver plays the film, or something else is wanted. Its place is then kept under `progressId`, and no
   * longer that of the film before.
   */
  async deliver(
    request: CastMediaRequest,
    attempt: CastAttempt,
    { progressId, tooLateText }: { readonly progressId: string | null; readonly tooLateText?: string },
  ): Promise<void> {
    const { receiver, progress } = this.#parts;
    const onSend = () => progress.follow({ ...request, progressId });
    const named = { ...request, metadata: { ...request.metadata, progressId } };
    await receiver.sendLoadAttempt(named, attempt, { onSend, tooLateText });
  }

  /** The receiver plays what the attempt has sent. */
  accept(attempt: CastAttempt, request: CastMediaRequest | null): void {
    const { receiver, statuses, messages } = this.#parts;
    const { protocol, generationId, playback } = receiver.session.peek();
    attempt.noteStart();
    statuses.noteReceiver(playback === "buffering");
    const isPassedOn = request !== null && protocol === "googleCast" && requiresGateway(request);
    if (!isPassedOn || this.#noticedSession === generationId) return;
    this.#noticedSession = generationId;
    void messages.showProxyNoticeOnce();
  }

  forgetNotice(): void {
    this.#noticedSession = null;
  }

  /** Only Google Cast receivers are told which of a source's own tracks to play. */
  async #inspect(request: CastMediaRequest): Promise<HlsTrackInspection> {
    if (this.#parts.receiver.session.peek().protocol !== "googleCast") return noTracks;
    try {
      return await this.#parts.gateway.inspectHlsTracks(request);
    } catch (error) {
      log(`CAST track inspection unavailable; using automatic audio: ${errorText(error)}`);
      return noTracks;
    }
  }
}

/** Files are named by their path or by an address. */
function isSameAddress(a: string, b: string | null): boolean {
  return b !== null && parseMediaUri(a)?.href === parseMediaUri(b)?.href;
}
