import type { CastProtocol } from "../../cast/models/cast_device.ts";
import type { CastMediaRequest, CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { CastGatewayTrack } from "../../cast/models/cast_services.ts";
import type { TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { CastGateway } from "../gateway/cast_gateway.ts";
import type { CastReceivers } from "./cast_receiver.ts";
import type { LocalPlayback } from "./local_playback.ts";

export interface TrackQuestion {
  readonly subtitles: readonly CastSubtitleTrack[];
  readonly audioTracks: readonly CastGatewayTrack[];
  readonly hlsSubtitleTracks: readonly CastGatewayTrack[];
  /** The subtitles may belong to another film: without a default among them, none is marked at first. */
  readonly areSubtitlesDoubtful?: boolean;
  readonly item: ItemBox | null;
  readonly protocol: CastProtocol;
  /** Aborted when nobody waits for the answer any more. */
  readonly signal: AbortSignal;
}

export type ChosenTracks = Pick<
  CastMediaRequest,
  "subtitles" | "audioTrackId" | "hlsSubtitleTrackId" | "disableHlsSubtitles"
>;

/** Sound and subtitles for the receiver. */
export interface CastTracks {
  /** Null: the user doesn't want to cast after all. */
  pickCastTracks(question: TrackQuestion): Promise<ChosenTracks | null>;
  prepareCastSubtitles(subtitles: readonly TarvixSubtitlesSource[] | null): Promise<readonly CastSubtitleTrack[]>;
  /** Of the torrent that is streamed. */
  collectPlayerSubtitles(): Promise<readonly CastSubtitleTrack[]>;
}

export type CastSourceGateway = Pick<
  CastGateway,
  "inspectHlsTracks" | "preflightRemoteSource" | "originAuthorizationFailures"
>;

/** What the casting of films is built on. */
export interface CastParts {
  readonly receivers: CastReceivers;
  readonly gateway: CastSourceGateway;
  readonly tracks: CastTracks;
  readonly localPlayback: LocalPlayback;
}
