/*
 * Keeps at most one torrent streaming for the receiver and mirrors its progress and peers on the
 * status board. Opening replaces what was held, or joins it when link and file are the same. Since
 * starting and stopping take time, late callbacks and releases are checked against what is held
 * now.
 */
import { defaultTorrentOptions } from "../../player_kit/sources/torrent_options.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import type { TorrentCast } from "../cast_session_controller.ts";
import type { StartPlace } from "./start_place.ts";
import type { StatusBoard } from "./status_board.ts";

/**
 * Sessions are started, joined and stopped under this name, so that stopping spares one that
 * belongs to another owner.
 */
const owner = "cast";

/** The torrent that is streamed for the receiver. */
export class HeldTorrent {
  readonly #engine = find("nativeTorrentEngine");
  readonly #statuses: StatusBoard;
  #held: TorrentCast | null = null;

  constructor(statuses: StatusBoard) {
    this.#statuses = statuses;
    // Peer numbers that arrive while nothing is held are dropped.
    this.#engine.listen({ onPeerStats: (stats) => this.#held && statuses.setTorrentPeers(stats) });
  }

  get isHeld(): boolean {
    return this.#held !== null;
  }

  /** Answers the address on this device. What is streamed for the receiver already goes on. */
  async open(cast: TorrentCast, { position, duration }: StartPlace, signal: AbortSignal): Promise<string> {
    const { link, fileIndex, fileName } = cast;
    const before = this.#held;
    // Must be worked out before the next line, after which `cast` would always match itself.
    const isRunning = this.#isSame(cast);
    // Set before the waits, so that a release meanwhile finds it and the checks below notice.
    this.#held = cast;
    if (!isRunning) await this.#stop(before);
    // A join that fails or yields nothing isn't an error; the stream is then started anew.
    const running = isRunning ? await this.#engine.joinTorrentStream(link, null, owner).catch(() => null) : null;
    if (running) {
      this.#statuses.showTorrent("preparingFragments", fileName, this.#engine.lastPeerStats);
      return running;
    }
    // A throw here leaves `cast` held, so the caller has to release it, as `castTorrent` does in
    // its `finally`.
    signal.throwIfAborted();
    this.#statuses.showTorrent("readingMetadata", fileName);
    const prebuffer = duration === null ? "start-only" : "resume-range";
    log(`Torrent Cast resume positionMs=${position} durationMs=${duration ?? 0} prebuffer=${prebuffer}`);
    const url = await this.#engine.startTorrentStream(
      link,
      { ...defaultTorrentOptions, fileIndex },
      {
        ...{ owner, position, duration },
        // Progress of a stream that has since been replaced mustn't overwrite the status of the
        // new one.
        onProgress: (progress) => this.#isSame(cast) && this.#statuses.setTorrentProgress(progress, cast.title),
      },
    );
    // It may have been given up before the engine had begun
    if (!this.#isSame(cast)) await this.#stop(cast);
    return url;
  }

  /** Only when it is this one, which nobody else has taken over. */
  async release(cast = this.#held): Promise<void> {
    // Compares the object itself: a late release by an older attempt does nothing, even if link
    // and file are equal.
    if (this.#held !== cast) return;
    this.#held = null;
    this.#statuses.clearTorrent();
    await this.#stop(cast);
  }

  #isSame({ link, fileIndex }: TorrentCast): boolean {
    return this.#held?.link === link && this.#held.fileIndex === fileIndex;
  }

  async #stop(cast: TorrentCast | null): Promise<void> {
    if (cast) await this.#engine.stopTorrentSessionIfOwned(cast.link, {}, owner);
  }
}
