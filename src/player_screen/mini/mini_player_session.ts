import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { forgetResolvedInfoMedia } from "../../content_engine/options/resolution_cache.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { PlaybackRenewal } from "../playback/playback_renewal.ts";
import { showBackAd } from "../players/back_ad.ts";
import type { FullScreenListener, FullScreenPlayer } from "../players/full_screen_player.ts";
import type { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";

declare module "../../services/registry.ts" {
  interface Services {
    miniPlayerSession: MiniPlayerSession;
  }
}

/** A playback that goes on without its page, and what a page needs to take it back. */
export interface PlayerSession {
  readonly player: FullScreenPlayer;
  readonly item: ItemBox | null;
  readonly seriesItem: ItemBox | null;
  readonly options: readonly InfoMedia[];
  readonly selectedIndex: number;
  /** The one that plays, with its present address. */
  readonly option: InfoMedia;
  readonly torrentFiles: TorrentFileSwitcher;
  /** Milliseconds, before the session. */
  readonly watchedMs: number;
  /** It has broken off: a page has to load it anew. */
  readonly sourceFailed: boolean;
}

/** A playback without a page, which minimises and expands by itself. */
export interface UnmanagedPlayback {
  readonly player: FullScreenPlayer;
  close(): Promise<void>;
}

/** Answers for the full-screen player while it shows as a small window over the application. */
export class MiniPlayerSession {
  readonly #openPage: (session: PlayerSession) => Promise<void>;
  readonly #current = signal<PlayerSession | null>(null);
  readonly #unmanaged = signal<UnmanagedPlayback | null>(null);
  readonly #renewal: PlaybackRenewal;
  /** On its way to a page. */
  #pendingExpand: PlayerSession | null = null;

  readonly showing: ReadonlySignal<boolean> = computed(
    () => (this.#current.value ?? this.#unmanaged.value)?.player.isMini.value ?? false,
  );

  /** `openPage`: shows the session on the player page, and ends when that is closed. */
  constructor(openPage: (session: PlayerSession) => Promise<void>) {
    this.#openPage = openPage;
    const current = this.#current;
    this.#renewal = new PlaybackRenewal({
      players: {
        get current() {
          return current.peek()?.player ?? null;
        },
      },
      resolve: (option, signal) =>
        find("mediaOptionsController").reresolveOption(option, current.peek()?.item ?? null, signal),
      onRenewed: (option) => this.#change({ option }),
    });
  }

  /** The one that plays without its page; null when none does. */
  get player(): FullScreenPlayer | null {
    return (this.#current.peek() ?? this.#unmanaged.peek())?.player ?? null;
  }

  attachSession(session: PlayerSession): void {
    this.#pendingExpand = null;
    this.#current.value = session;
    session.player.handTo(null, this.#listener());
    if (!session.sourceFailed) this.#renewal.follow(session.option);
  }

  /** Ends together with the mini window, until the answered function is called. */
  attachUnmanaged(playback: UnmanagedPlayback): () => void {
    this.#unmanaged.value = playback;
    return () => {
      if (this.#unmanaged.peek() === playback) this.#unmanaged.value = null;
    };
  }

  /** Ends with nothing playing, and its place stored. */
  async closeMiniPlayer(): Promise<void> {
    await this.#unmanaged.peek()?.close();
    const session = this.#current.peek();
    if (session) await this.#end(session);
  }

  async expandMiniPlayer(): Promise<void> {
    const session = this.#current.peek();
    if (!session) return;
    this.#current.value = null;
    this.#renewal.cancel();
    this.#pendingExpand = session;
    try {
      await this.#openPage(session);
    } finally {
      // Another page was in the way
      if (this.takePendingExpand() && session.player.isOpen.peek()) this.attachSession(session);
    }
  }

  /** For the page, which answers for the player from now on. */
  takePendingExpand(): PlayerSession | null {
    const session = this.#pendingExpand;
    this.#pendingExpand = null;
    return session;
  }

  dispose(): void {
    void this.closeMiniPlayer();
  }

  #change(change: Partial<PlayerSession>): void {
    const session = this.#current.peek();
    if (session) this.#current.value = { ...session, ...change };
  }

  #listener(): FullScreenListener {
    const nothing = () => {};
    return {
      started: nothing,
      playing: nothing,
      waiting: nothing,
      fetching: nothing,
      refused: (httpStatus) => this.#renewal.noteRefusal(httpStatus),
      failed: async (failure) => {
        if (await this.#renewal.recover(failure)) return;
        forgetResolvedInfoMedia(this.#current.peek()?.option ?? null);
        this.#change({ sourceFailed: true });
      },
      command: ({ name }) => {
        if (name === "expand") void this.expandMiniPlayer();
        else if (name === "back") void this.closeMiniPlayer();
      },
      closed: () => void this.closeMiniPlayer(),
    };
  }

  async #end(session: PlayerSession): Promise<void> {
    this.#current.value = null;
    this.#renewal.cancel();
    await session.player.close();
    await showBackAd(session.watchedMs + (session.player.medium?.playedMs ?? 0));
  }
}
