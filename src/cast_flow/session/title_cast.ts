/*
 * Takes an option whose address is known through check, track choice and delivery to the receiver,
 * then keeps its address fresh while it plays. TitleSources picks the option and calls back into
 * this class to cast it; a failure here goes back to it, which resolves the same source again or
 * moves to the next, and so leads to another call. Both share one options controller. Each attempt
 * carries an abort signal that has to be looked at after every wait, because another choice may
 * have ended the attempt meanwhile.
 */
import { CastFailure } from "../../cast/models/cast_failure.ts";
import { type CastMediaRequest, copyCastRequest } from "../../cast/models/cast_media_request.ts";
import type { CastSessionState } from "../../cast/models/cast_session_state.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { isTorrentSource } from "../../content_engine/options/option_facts.ts";
import { recordHistory } from "../../content_engine/options/watch_history.ts";
import { renewApplyOf, SourceRenewalService } from "../../content_engine/sources/source_renewal.ts";
import { progressItemId } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { buildCastRequest, canRetryHlsDirectly, setUpCastRenewal } from "../media/option_request.ts";
import type { CastAttempt } from "./cast_attempts.ts";
import type { CastDelivery, DeliveryParts } from "./cast_delivery.ts";
import type { CastPreparationPhase } from "./cast_statuses.ts";
import { connectionFailedText } from "./cast_texts.ts";
import type { HeldTorrent } from "./held_torrent.ts";
import { isOriginRefusal } from "./origin_refusal.ts";
import { decodeSources, encodeSources } from "./saved_sources.ts";
import type { SourceCheck } from "./source_check.ts";
import { TitleSources } from "./title_sources.ts";

export interface TitleCastParts extends DeliveryParts {
  readonly delivery: CastDelivery;
  readonly sourceCheck: SourceCheck;
  readonly torrent: HeldTorrent;
}

/** Casts a title of the catalogue from the source that the user chose, or from one of those after it. */
export class TitleCast {
  readonly #parts: TitleCastParts;
  readonly #renewal: SourceRenewalService;
  readonly sources: TitleSources;

  constructor(parts: TitleCastParts) {
    this.#parts = parts;
    // The callbacks read the renewal service only when they are called, so it can be created after
    // the sources, whose options it needs in turn.
    this.sources = new TitleSources({
      ...parts,
      cancelRenewal: () => this.#renewal.cancelRenewal(),
      castOption: (option) => void this.#castSelectedSource(option),
      // The attempt that sent this film is over or belonged to an earlier page, so a new one is
      // begun for it, with no request at hand.
      keepLateStart: () => this.#accept(parts.attempts.begin("title"), null),
    });
    this.#renewal = new SourceRenewalService({
      resolve: (option, signal) => this.#options.reresolveOption(option, this.#options.item, signal),
      apply: (option) => this.#applySourceChange(option),
    });
  }

  cancelRenewal(): void {
    this.#renewal.cancelRenewal();
  }

  /** What played has broken off. */
  goOnWithNext(state: CastSessionState): void {
    log(`The receiver gave up on the source: ${state.failure?.errorCode ?? "no reason"}`);
    // Not marked as late, so this source isn't taken back if it plays after all.
    this.sources.advance();
  }

  /** The origin refuses the gateway while the receiver plays. */
  async renewAfterRefusal(attempt: CastAttempt): Promise<void> {
    // The service hands the new option to #applySourceChange, which passes the address on while
    // the receiver keeps playing.
    const { outcome, option } = await this.#renewal.renewAfterAuthError();
    if (outcome === "applied" || outcome === "unchanged")
      log("[SourceRenewal][cast] renewed without reloading the receiver");
    else if (!attempt.signal.aborted) this.sources.resolveAgain(option);
  }

  /** The same at a receiver that plays on since it was left. */
  async renewLeft({ metadata }: CastMediaRequest): Promise<void> {
    // Works from the sources stored in the request itself, so the selection on this page stays as
    // it is. Without usable sources nothing is done.
    const saved = decodeSources(metadata.titleSources);
    const option = saved?.options[saved.selectedIndex];
    if (!option) return;
    try {
      // No result leaves the address undefined, and the receiver then keeps the one it has.
      const { url, headers } = (await this.#options.reresolveOption(option, saved.item)) ?? {};
      if (url) await this.#parts.receivers.renewCastSource(url, Object.fromEntries(headers ?? []));
    } catch (error) {
      log(`What was left at a receiver has no new address: ${errorText(error)}`);
    }
  }

  get #options(): MediaOptionsController {
    return this.sources.options;
  }

  async #castSelectedSource(option: InfoMedia): Promise<void> {
    const { attempts, torrent, messages, statuses } = this.#parts;
    // An option without an address, or a torrent, is passed over before an attempt begins.
    if (!option.url?.trim() || isTorrentSource(option)) {
      this.sources.advance();
      return;
    }
    const attempt = attempts.begin("title");
    this.sources.noteAttempt();
    this.sources.show("checkingSource");
    log(`CAST selected source provider="${option.provId}" label="${option.label}"`);
    try {
      await torrent.release();
      const request = await this.#prepare(option, attempt);
      // Whoever ended the attempt has already set the status and the timer, so nothing may be
      // touched here.
      if (attempt.signal.aborted) return;
      if (!request) {
        this.sources.giveUp();
        return;
      }
      await this.#send(option, request, attempt);
      if (!attempt.signal.aborted) this.#accept(attempt, request);
    } catch (error) {
      // An error of an ended attempt says nothing about the source chosen since; advancing here
      // would skip that one.
      if (attempt.signal.aborted) return;
      log(`Cast media load failed: ${errorText(error)}`);
      const code = error instanceof CastFailure ? error.errorCode : null;
      // Another source wouldn't help without a receiver. The list is kept for a new choice, and
      // stop leaves the status alone, so it is cleared separately.
      if (code === "connectionLost") {
        this.sources.stop();
        statuses.clearCast();
        messages.showCastSnackBar(connectionFailedText());
      } else if (isOriginRefusal(error)) this.sources.resolveAgain();
      else this.sources.advance({ isLate: code === "timeout" });
    }
  }

  /** Null when the user doesn't want to cast after all. */
  async #prepare(chosenOption: InfoMedia, attempt: CastAttempt): Promise<CastMediaRequest | null> {
    const { delivery, sourceCheck } = this.#parts;
    const title = chosenOption.title.trim() || (this.#options.item?.title ?? "");
    const option = { ...chosenOption, title };
    const { signal } = attempt;
    const { url, headers, videoFormat, videoExtension, sourceType, skipSsl } = option;
    // Serves only the check, so it has neither a start position nor a progress id; the request
    // that is sent is built below.
    const first = buildCastRequest(option, 0, null);
    // Where this is false, the probe on this device is left out and the gateway's own preflight
    // decides.
    const isReadableHere = first.kind !== "localFile" && !first.cookieSession && !first.httpMode.startsWith("chrome");
    await sourceCheck.check({
      request: first,
      probed: isReadableHere
        ? { url: url!, headers, videoFormat, videoExtension, sourceType, skipSsl, strict: true }
        : null,
      // The gateway tries again only what comes from elsewhere
      isFailureFinal: first.httpMode === "standard" || first.kind !== "remote",
      signal,
    });
    // The check returns without an error when its probe is cancelled, so an ended attempt has to
    // be stopped here.
    signal.throwIfAborted();
    const place = await delivery.startPlaceOf(this.#progressId);
    signal.throwIfAborted();
    // A live source begins at 0, whatever place is known for the title.
    const request = buildCastRequest(option, option.isLive ? 0 : place.position, this.#progressId);
    this.#show("preparingTracks", attempt);
    // Choosing may take the user any time, so the 60-second no-answer timer is stopped and begins
    // again in full afterwards.
    const chosen = await this.sources.withoutHurry(attempt, () =>
      delivery.chooseCastTracks(request, signal, this.#options.item),
    );
    this.#show("sendingToReceiver", attempt);
    return chosen;
  }

  /** An HLS source that the receiver doesn't take through the gateway may still play from its own address. */
  async #send(option: InfoMedia, chosen: CastMediaRequest, attempt: CastAttempt): Promise<void> {
    // The sources travel with the film, so that a later page can take them up or renew the address
    // of what was left playing.
    const request = { ...chosen, metadata: { ...chosen.metadata, titleSources: encodeSources(this.#options) } };
    const { delivery } = this.#parts;
    // Read once before the waits, so that both deliveries carry the same id.
    const progressId = this.#progressId;
    try {
      await delivery.deliver(request, attempt, { progressId });
    } catch (error) {
      const isLost = error instanceof CastFailure && error.errorCode === "connectionLost";
      // A direct load makes no sense for an ended attempt or a lost receiver, and a refusing
      // origin needs a new address first; the caller deals with these.
      const isOver = attempt.signal.aborted || isLost || isOriginRefusal(error);
      if (isOver || !canRetryHlsDirectly(option, request)) throw error;
      log(`Cast HLS gateway load failed; retrying original URL directly: ${errorText(error)}`);
      this.#show("retryingConnection", attempt);
      const direct = copyCastRequest(request, {
        headers: {},
        subtitles: [],
        forceGateway: false,
        audioTrackId: null,
        hlsSubtitleTrackId: null,
        disableHlsSubtitles: false,
      });
      // A second failure isn't caught here: the caller goes on to the next source.
      await delivery.deliver(direct, attempt, { progressId });
    }
  }

  /**
   * Also serves films that were taken up rather than sent; the selected option must be the playing
   * one by then, because renewal is set up for it.
   */
  #accept(attempt: CastAttempt, request: CastMediaRequest | null): void {
    this.sources.noteStart();
    this.#parts.delivery.accept(attempt, request);
    setUpCastRenewal(this.#options.currentOption.peek(), this.#renewal);
    recordHistory(this.#options);
  }

  /** Gives what plays a new address. */
  async #applySourceChange(option: InfoMedia) {
    const headers = Object.fromEntries(option.headers ?? []);
    const outcome = renewApplyOf(await this.#parts.receivers.renewCastSource(option.url!, headers));
    // Selected only once the receiver's side has it; after any other outcome the old option stays.
    if (outcome === "applied" || outcome === "unchanged") this.#options.setSelectedOption(option);
    return outcome;
  }

  /**
   * A step that ends late must not overwrite the status of the attempt after it.
   */
  #show(phase: CastPreparationPhase, attempt: CastAttempt): void {
    if (!attempt.signal.aborted) this.sources.show(phase);
  }

  get #progressId(): string | null {
    const { item } = this.#options;
    return item && progressItemId(item);
  }
}
