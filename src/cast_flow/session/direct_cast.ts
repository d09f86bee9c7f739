/*
 * Sends one torrent, device file or web address to the receiver and answers whether it plays
 * there. Each of the three ways checks its input, then hands its steps to a shared runner, which
 * drops the title cast before, begins an attempt and clears up after a failure. The start place
 * and the tracks are settled before the request is delivered, and a request is accepted only after
 * its delivery. The attempt's signal is tested between the steps, so that a cast that was given up
 * doesn't go on beside a newer one.
 */
import { copyCastRequest, createCastRequest } from "../../cast/models/cast_media_request.ts";
import { recordItem } from "../../content_engine/options/watch_history.ts";
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import { progressItemId } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { dashType, hlsType } from "../../shared/playlist_types.ts";
import { webAddress } from "../../shared/web_address.ts";
import { pick } from "../../ui_kit/index.ts";
import type { LocalFileCast, TorrentCast } from "../cast_session_controller.ts";
import { isServedHere } from "../media/media_uri.ts";
import { castExtensionOf, castMimeForExtension, mimeTypeForDataSource } from "../media/mime_types.ts";
import type { CastAttempt, CastKind } from "./cast_attempts.ts";
import {
  fileTooLateText,
  localFileCastFailureText,
  openContentFailureText,
  torrentCastFailureText,
} from "./cast_texts.ts";
import type { TitleCastParts } from "./title_cast.ts";

/**
 * The two records below need an entry for each of these kinds, so a new `CastKind` won't compile
 * until it has its texts here.
 */
type DirectKind = Exclude<CastKind, "title">;

export interface DirectCastParts extends TitleCastParts {
  /** Nothing of the title that was cast may come back. */
  dropTitle(): void;
}

const failureTexts: Readonly<Record<DirectKind, (error: unknown) => string>> = {
  torrent: torrentCastFailureText,
  file: localFileCastFailureText,
  openContent: openContentFailureText,
};

/** Begins the line in the log. */
const failureNames: Readonly<Record<DirectKind, string>> = {
  torrent: "Live torrent Cast failed",
  file: "Local torrent Cast failed",
  openContent: "Open-content Cast failed",
};

/** Why the receiver doesn't play it. */
export function directFailureText(kind: DirectKind, error: unknown): string {
  return failureTexts[kind](error);
}

/** Casts what has a single source: a torrent, a file of this device, or an address that the user opened. */
export class DirectCast {
  readonly #parts: DirectCastParts;

  constructor(parts: DirectCastParts) {
    this.#parts = parts;
  }

  async castTorrent(cast: TorrentCast): Promise<boolean> {
    const { delivery, torrent, statuses, tracks } = this.#parts;
    const { fileIndex, fileName, item, title } = cast;
    const link = cast.link.trim();
    // Checked before `#run`, so that a useless link leaves whatever is being cast untouched.
    if (!link || fileIndex < 0) {
      const text = pick(
        "No se pudo identificar el video del torrent.",
        "The video of the torrent could not be identified.",
      );
      this.#parts.messages.showCastSnackBar(text);
      return false;
    }
    // `HeldTorrent.release` compares objects, not links, so `open` and the `finally` below must
    // get this same object.
    const held = { ...cast, link };
    return this.#run("torrent", async (attempt) => {
      const { signal } = attempt;
      statuses.showTorrent("connectingPeers", fileName);
      // With a title, its own progress counts. Otherwise the place belongs to the torrent and the
      // file in it, such as `cast-torrent::<key>::2` for index 2, whatever title is shown.
      const progressId = item
        ? progressItemId(item)
        : `cast-torrent::${await find("nativeTorrentEngine").torrentStorageKey(link)}::${fileIndex}`;
      // The attempt may have been given up during the wait. The throw ends in `#run`, which
      // answers false without a message once the signal is aborted.
      signal.throwIfAborted();
      const place = await delivery.startPlaceOf(progressId);
      signal.throwIfAborted();
      try {
        const url = await torrent.open(held, place, signal);
        signal.throwIfAborted();
        statuses.setTorrentPhase("preparingTracks");
        // The player's subtitles come first, then those that came with the cast, which may be left
        // out.
        const subtitles = [...(await tracks.collectPlayerSubtitles()), ...(cast.subtitles ?? [])];
        signal.throwIfAborted();
        const question = { areSubtitlesDoubtful: true, audioTracks: [], hlsSubtitleTracks: [] };
        const chosen = await delivery.pickTracks({ ...question, subtitles, item, signal });
        // Nothing was chosen, so this is no failure: `#run` clears up without a message, and the
        // `finally` lets go of the torrent.
        if (!chosen) return false;
        signal.throwIfAborted();
        statuses.setTorrentPhase("sendingToReceiver");
        const extension = castExtensionOf(fileName, fileName);
        // The media id joins the hash of the link with the file's index, so two files of one
        // torrent don't share an id.
        const request = createCastRequest({
          ...{ mediaId: `torrent-${fnv1a64Hex(link)}-${fileIndex}`, title, subtitle: fileName, kind: "torrent", url },
          ...{ mimeType: castMimeForExtension(extension), streamFormat: extension },
          ...{ duration: place.duration, startPosition: place.position },
          ...{ audioTrackId: chosen.audioTrackId, subtitles: chosen.subtitles },
          metadata: { provider: "torrent", label: fileName, source: link, fileIndex },
        });
        await delivery.deliver(request, attempt, { progressId });
        // Without this test an attempt that was given up during the delivery would still be
        // accepted.
        signal.throwIfAborted();
        delivery.accept(attempt, request);
        // Only now, so that a cast that failed or was refused doesn't enter the history.
        if (item) recordItem(item);
        return true;
      } finally {
        // Also runs after a refusal or a throw. The torrent goes on being streamed only for an
        // attempt that is playing and not aborted, as the receiver still reads from it.
        if (attempt.phase.peek() !== "playing" || signal.aborted) await torrent.release(held);
      }
    });
  }

  async castLocalFile({ title, subtitle = null, subtitles, ...cast }: LocalFileCast): Promise<boolean> {
    const { delivery, messages, statuses, receiver } = this.#parts;
    const path = cast.path.trim();
    if (!path) {
      messages.showCastSnackBar(
        pick("El archivo descargado ya no está disponible.", "The downloaded file is no longer available."),
      );
      return false;
    }
    // Needed besides the one in `#run`, because the tracks are chosen before that begins.
    const isPageOpen = rememberPageInFront();
    const question = { subtitles, areSubtitlesDoubtful: true, audioTracks: [], hlsSubtitleTracks: [], item: null };
    // No attempt exists yet, hence a signal that nothing aborts. What is being cast goes on while
    // the user chooses, and a refusal leaves it alone, since only `#run` drops it.
    const chosen = await delivery.pickTracks({ ...question, signal: new AbortController().signal });
    if (!chosen || !isPageOpen()) return false;
    return this.#run("file", async (attempt) => {
      const { signal } = attempt;
      const detail = pick("Archivo local", "Local file");
      statuses.showCast("preparingMedia", title, detail);
      await receiver.ensureConnected();
      signal.throwIfAborted();
      // The place is kept by path, so a file that has moved starts with a new one.
      const progressId = `cast-local::${path}`;
      const place = await delivery.startPlaceOf(progressId, path);
      signal.throwIfAborted();
      const extension = castExtensionOf(path, title);
      const request = createCastRequest({
        ...{ mediaId: `local-torrent-${fnv1a64Hex(path)}`, title, subtitle, kind: "localFile", localPath: path },
        ...{ mimeType: castMimeForExtension(extension), streamFormat: extension },
        ...{ startPosition: place.position, subtitles: chosen.subtitles },
        metadata: { source: "torrent-download" },
      });
      statuses.showCast("sendingToReceiver", title, detail);
      // `localFileCastFailureText` shows a timeout's own message, so the wording for files goes
      // along with the delivery.
      await delivery.deliver(request, attempt, { progressId, tooLateText: fileTooLateText() });
      signal.throwIfAborted();
      delivery.accept(attempt, request);
      return true;
    });
  }

  async castUrl(source: TarvixDataSource, title: string, subtitles: LocalFileCast["subtitles"]): Promise<boolean> {
    const { delivery, messages, statuses, sourceCheck } = this.#parts;
    const address = webAddress(source.url.trim());
    // An address that can't be read and one without a host are refused alike, before anything else
    // is dropped.
    if (!address?.host) {
      messages.showCastSnackBar(pick("La URL multimedia no es válida.", "The media URL is invalid."));
      return false;
    }
    const { headers, videoFormat, videoExtension, liveStream, skipSsl } = source;
    const url = address.href;
    return this.#run("openContent", async (attempt) => {
      const { signal } = attempt;
      statuses.showCast("checkingSource", title, address.host);
      const mimeType = mimeTypeForDataSource(source);
      // Made before the check, which needs a request, and so still without a start position. HLS,
      // DASH and addresses served by this device force the gateway. An explicit `videoFormat` wins
      // over `videoExtension`, and the extension found in the address comes last.
      const first = createCastRequest({
        ...{ mediaId: `open-content-${fnv1a64Hex(url)}`, title, kind: "remote", url, mimeType, subtitles },
        streamFormat: videoFormat ?? videoExtension ?? castExtensionOf(url, title),
        headers: Object.fromEntries(headers ?? []),
        skipSsl: skipSsl ?? false,
        forceGateway: mimeType === hlsType || mimeType === dashType || isServedHere(address),
        metadata: { source: "open-content", isLive: liveStream },
      });
      // There is no other source to turn to, so a failure here is final. With `skipSsl` nothing is
      // given to probe.
      await sourceCheck.check({
        request: first,
        probed: skipSsl ? null : { url, headers, videoFormat, videoExtension, sourceType: source.type, skipSsl: false },
        isFailureFinal: true,
        signal,
      });
      signal.throwIfAborted();
      // Without a `memoryKey` the place hangs on the exact address, so a changed query string
      // means another place.
      const progressId = source.memoryKey ?? `cast-open::${fnv1a64Hex(url)}`;
      const place = await delivery.startPlaceOf(progressId, url);
      signal.throwIfAborted();
      statuses.showCast("preparingTracks", title, address.host);
      // A live stream has no place to return to: a stored 90000 ms still becomes 0.
      const placed = copyCastRequest(first, { startPosition: liveStream ? 0 : place.position });
      const request = await delivery.chooseCastTracks(placed, signal);
      if (!request) return false;
      signal.throwIfAborted();
      statuses.showCast("sendingToReceiver", title, address.host);
      await delivery.deliver(request, attempt, { progressId });
      signal.throwIfAborted();
      delivery.accept(attempt, request);
      return true;
    });
  }

  /** `work` answers whether the receiver plays; false when the user doesn't want it after all. */
  async #run(kind: DirectKind, work: (attempt: CastAttempt) => Promise<boolean>): Promise<boolean> {
    // The order matters: the page is remembered before the first wait, and the title is dropped
    // before the new attempt begins.
    const { attempts, statuses, torrent, messages, dropTitle } = this.#parts;
    const isPageOpen = rememberPageInFront();
    dropTitle();
    const attempt = attempts.begin(kind);
    let failure: unknown = null;
    try {
      // For a torrent this is left to `HeldTorrent.open`, which can join the stream if the same
      // file is already held. Being inside the `try`, a failed release counts as a failed cast.
      if (kind !== "torrent") await torrent.release();
      if (await work(attempt)) return true;
    } catch (error) {
      failure = error;
    }
    // Whatever aborted the attempt may have put up its own status by now, so nothing is ended,
    // cleared or reported.
    if (attempt.signal.aborted) return false;
    attempts.end();
    statuses.clearCast();
    // Covers a torrent cast that ended before `open`, whose status no release has cleared. While a
    // torrent is held, its status stays.
    if (!torrent.isHeld) statuses.clearTorrent();
    // `work` answered false without throwing: the user declined, which needs no message.
    if (!failure) return false;
    log(`${failureNames[kind]}: ${errorText(failure)}`);
    // The log has the failure in either case; the user is told only while still on the page where
    // the cast began.
    if (isPageOpen()) messages.showCastSnackBar(directFailureText(kind, failure));
    return false;
  }
}
