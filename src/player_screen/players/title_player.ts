import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { ProbedManifest } from "../../content_engine/sources/media_probe.ts";
import type { RenewApply } from "../../content_engine/sources/source_renewal.ts";
import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";
import type { WatchedMedium } from "../title/watched_medium.ts";

/** What a player says about a source that it can't play. */
export interface PlayerFailure {
  readonly message: string;
  /** Such as "ERROR_CODE_DRM_UNSUPPORTED"; null when there is none. */
  readonly code: string | null;
  readonly httpStatus: number | null;
}

export interface PlayRequest {
  readonly option: InfoMedia;
  /** Begins at its position. */
  readonly medium: WatchedMedium;
  /** The source's own, when it was read already. */
  readonly manifest: ProbedManifest | null;
  /** Aborted when nobody wants it any more. */
  readonly signal: AbortSignal;
}

/** Hears about the medium that the player was given last. */
export interface PlayerListener {
  started(): void;
  /** The picture moves. */
  playing(): void;
  waiting(): void;
  /** More of it has arrived, though it may not have started yet. */
  fetching(): void;
  failed(failure: PlayerFailure): void;
  /** The server wants a newer address, or none at all. */
  refused(httpStatus: number): void;
}

/** One of the players that a title can be given to. It notes the place in each medium, and its end, by itself. */
export interface TitlePlayer {
  /** Null for the full-screen player, which has only one. */
  readonly engine: TarvixEngine | null;
  /** What it was given last; null before. */
  readonly medium: WatchedMedium | null;
  /** Of what plays; empty when nothing does. */
  readonly address: string;
  /** Whether what plays is protected. */
  readonly isProtected: boolean;
  /** Ends when the player has taken it. Fails when it can't. */
  play(request: PlayRequest): Promise<void>;
  /** Nothing is heard of it until it gets another medium. */
  pause(): Promise<void>;
  /** The film goes on elsewhere: ends when it is paused, with its exact place in `medium`. */
  hold(): Promise<void>;
  playFrom(positionMs: number): Promise<void>;
  /** Frees what only one source can use, before the next one. Fails when that isn't possible. */
  release(): Promise<void>;
  /** Gives what plays a new address. */
  renew(url: string, headers: ReadonlyMap<string, string>): Promise<RenewApply>;
  /** Loads what plays anew. False when it can't. */
  retry(): Promise<boolean>;
  /** Ends with nothing playing, and the last place stored. */
  close(): Promise<void>;
}
