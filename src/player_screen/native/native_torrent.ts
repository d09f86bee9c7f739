/*
 * Joins one torrent source to the full-screen player: it gets an address from the torrent engine,
 * then passes peer figures, storage faults and late subtitles on to the open player. The order is
 * `start`, `subtitles` for the launch, `follow` once the player is open, then `detach` or `end`.
 * Before there is a picture, progress goes to the host as a line of text; afterwards the news goes
 * to the player's channel. `#ended` is never reset, so an instance can't be used again after it is
 * detached.
 */
import { UnusableSource } from "../../content_engine/sources/media_probe.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { openTorrentStream } from "../../player_kit/torrents/open_torrent_stream.ts";
import { magnetFailureText, storageFaultText } from "../../player_kit/torrents/torrent_failure.ts";
import { torrentStreams } from "../../player_kit/torrents/torrent_streams.ts";
import { fileAddress } from "../../shared/file_address.ts";
import { errorText, log } from "../../shared/log.ts";
import type { NativeSubtitleEntry } from "../../shared/native_player.ts";
import {
  isStorageFault,
  isSubtitleReady,
  type TarvixTorrentDownloadStatus,
  type TarvixTorrentPeerStats,
  type TarvixTorrentSubtitle,
} from "../../shared/torrent_status.ts";
import { pick } from "../../ui_kit/index.ts";
import type { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";
import type { WatchedMedium } from "../title/watched_medium.ts";
import { addNativeSubtitle, sendTorrentStats, showNativeMessage } from "./native_player_client.ts";
import { torrentConnectingLine, torrentStatusLine } from "./torrent_status_line.ts";

const statsEveryMs = 900;

export interface NativeTorrentHost {
  readonly files: TorrentFileSwitcher;
  /** What the torrent engine is doing. */
  tell(line: string): void;
}

/** The torrent that the full-screen player reads from a local address. */
export class NativeTorrent {
  readonly #host: NativeTorrentHost;
  readonly #source: TarvixDataSource;
  readonly #medium: WatchedMedium;
  readonly #ended = new AbortController();
  /**
   * Paths of the subtitles handed over, whether at the launch or later. Both ways share it so that
   * the player doesn't get one twice.
   */
  readonly #offered = new Set<string>();
  readonly #toldFaults = new Set<string>();
  #statsSentAt = 0;
  /**
   * Does nothing until `follow` replaces it, so `detach` may come at any stage.
   */
  #stopListening = () => {};

  constructor(host: NativeTorrentHost, source: TarvixDataSource, medium: WatchedMedium) {
    this.#host = host;
    this.#source = source;
    this.#medium = medium;
  }

  /** The address to play. Fails with an `UnusableSource`. */
  async start(): Promise<string> {
    const { signal } = this.#ended;
    this.#host.tell(torrentConnectingLine());
    try {
      const address = await openTorrentStream(this.#source, {
        startMs: this.#medium.positionMs,
        signal,
        // Reports may still come in after the abort. They must not reach the host, which may be
        // busy with another medium by then.
        onMetadata: (metadata) => !signal.aborted && this.#host.files.setTorrentMetadata(metadata),
        onProgress: (progress) => !signal.aborted && this.#host.tell(torrentStatusLine(progress)),
      });
      return address.includes("://") ? address : fileAddress(address);
    } catch (error) {
      log(`Native torrent could not start: ${errorText(error)}`);
      // The message is the text for the viewer, and the original error stays reachable as the
      // cause.
      throw new UnusableSource(failureText(error), { cause: error });
    }
  }

  /** Those that the player is opened with. */
  subtitles(): readonly NativeSubtitleEntry[] {
    const ready = (torrentStreams()?.torrentSubtitles() ?? []).filter(isSubtitleReady);
    // Marked here because `follow` goes through the same list again and would otherwise add these
    // a second time.
    for (const { path } of ready) this.#offered.add(path);
    return ready.map(subtitleEntryOf);
  }

  /** Keeps the player informed of peers and of subtitles that arrive, once it is open. */
  follow(): void {
    // The end may come while the player is still opening. `detach` has run by then, so a listener
    // added now would not be removed by it.
    if (this.#ended.signal.aborted) return;
    const stop = torrentStreams()?.listen({
      onPeerStats: (stats) => this.#forwardStats(stats),
      onSubtitle: (subtitle) => this.#offerSubtitle(subtitle),
      onDownloadStatus: (status) => this.#tellFault(status),
    });
    this.#stopListening = stop ?? this.#stopListening;
    // While the player opened, some may have come that it wasn't opened with
    for (const subtitle of torrentStreams()?.torrentSubtitles() ?? []) this.#offerSubtitle(subtitle);
  }

  /** The torrent engine takes another one, or nobody listens any more. */
  detach(): void {
    this.#ended.abort();
    this.#stopListening();
  }

  /** Also after a start that came too late for the first call. */
  async end(): Promise<void> {
    this.detach();
    const { positionMs, durationMs } = this.#medium;
    // A position or duration of 0 is passed as null, that is, as not known.
    const place = { position: positionMs || null, duration: durationMs || null };
    await torrentStreams()?.stopTorrentSessionIfOwned(this.#source.url, place);
  }

  #forwardStats(stats: TarvixTorrentPeerStats): void {
    const now = Date.now();
    // What comes too soon is dropped, not kept for later: after a send, a report 500 ms later is
    // lost and one 900 ms later goes out. The first passes at once because `#statsSentAt` begins
    // at 0.
    if (now - this.#statsSentAt < statsEveryMs) return;
    this.#statsSentAt = now;
    const { file, total } = this.#host.files.sizes;
    sendTorrentStats({
      seeders: stats.connectedSeeders,
      leechers: stats.connectedLeechers,
      known: stats.knownPeers,
      speedBytes: stats.downloadSpeedBytes,
      fileBytes: file,
      totalBytes: total,
    });
  }

  /** Each once: the engine repeats what is wrong. */
  #tellFault(status: TarvixTorrentDownloadStatus): void {
    // Told apart by state alone: the same fault with other figures stays silent, and a different
    // one is still shown.
    if (!isStorageFault(status) || this.#toldFaults.has(status.state)) return;
    this.#toldFaults.add(status.state);
    void showNativeMessage(storageFaultText(status)).catch(() => {});
  }

  #offerSubtitle(subtitle: TarvixTorrentSubtitle): void {
    // One that isn't ready is left unmarked, so it can be offered when it comes again. A ready one
    // is marked before the call, which keeps a repeat from being sent while the player is still
    // answering.
    if (!isSubtitleReady(subtitle) || this.#offered.has(subtitle.path)) return;
    this.#offered.add(subtitle.path);
    const text = `${pick("Subtítulo disponible", "Subtitle available")}: ${subtitle.label}`;
    // The message waits until the player has taken the subtitle, and one that belongs to another
    // video is added without a message. Failures are dropped, since the film plays on without it.
    void addNativeSubtitle(subtitleEntryOf(subtitle))
      .then(() => (subtitle.isOfOtherVideo ? undefined : showNativeMessage(text)))
      .catch(() => {});
  }
}

function subtitleEntryOf(subtitle: TarvixTorrentSubtitle): NativeSubtitleEntry {
  const { path, label, language, isDefault: selectedByDefault, isOfOtherVideo } = subtitle;
  const uri = fileAddress(path);
  // `||` and not `??`, so that an empty language also becomes null.
  return { uri, language: language || null, label, mimeType: null, selectedByDefault, isOfOtherVideo };
}

function failureText(error: unknown): string {
  // Checked first: with no engine registered, the error itself would not tell the viewer that
  // torrents can't be played here at all.
  if (!torrentStreams()) return pick("Aquí no se pueden reproducir torrents.", "Torrents can't be played here.");
  return magnetFailureText(error);
}
