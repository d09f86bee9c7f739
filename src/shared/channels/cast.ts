/** How long something is in milliseconds, and volumes from 0 to 1, throughout. */
export interface CastRefusal {
  readonly ok: false;
  /** The name of a `CastErrorCode`. */
  readonly errorCode?: string;
  readonly message?: string;
  readonly retryable?: boolean;
}
export type CastAnswer<Further = unknown> = ({ readonly ok: true } & Further) | CastRefusal;

/** Names the command, and the connection that it is meant for. */
interface CommandIds {
  requestId: number;
  generationId: number;
}

export interface CastLoad extends CommandIds {
  mediaId: string;
  hlsSegmentFormat?: string;
  hlsVideoSegmentFormat?: string;
  url: string;
  mimeType: string;
  title: string;
  subtitle: string | null;
  imageUrl: string | null;
  subtitles: readonly { url: string; label: string; language: string; mimeType: string; isDefault: boolean }[];
  durationMs: number | null;
  positionMs: number;
}

export interface AirPlayVideo {
  url: string;
  headers: Readonly<Record<string, string>>;
  positionMs: number;
  mimeType: string;
  subtitleUrl?: string;
  subtitleMimeType?: string;
  subtitleLanguage?: string;
  subtitleHeaders?: Readonly<Record<string, string>>;
}

export type CastCalls = {
  initialize: { args: { stopOnAppTerminated: boolean }; result: CastAnswer };
  discover: { args: Record<string, never>; result: CastAnswer };
  stopDiscovery: { args: Record<string, never>; result: CastAnswer };
  /** The outcome comes as a session report. `isReconnect`: nobody chose the receiver anew. */
  connect: { args: { deviceId: string; generationId: number; isReconnect?: true }; result: CastAnswer };
  /** Answered when the receiver has taken it; how it plays comes as session reports with this `requestId`. */
  load: { args: CastLoad; result: CastAnswer };
  play: { args: CommandIds; result: CastAnswer };
  pause: { args: CommandIds; result: CastAnswer };
  seek: { args: CommandIds & { positionMs: number }; result: CastAnswer };
  setVolume: { args: CommandIds & { volume: number }; result: CastAnswer };
  /** Ends what plays on the receiver. */
  stopCasting: { args: { generationId: number }; result: CastAnswer };
  /** Leaves the receiver, which plays on. */
  disconnect: { args: { generationId: number }; result: CastAnswer };
  /** Sends a session report when there is a session, or when the last attempt finds none. */
  syncSession: { args: { allowDisconnected: boolean }; result: CastAnswer<{ sessionPresent: boolean }> };
  /** Keeps the network awake for discovery until it was stopped as often as it was started. */
  startDiscoveryGuard: { args: null; result: CastAnswer };
  stopDiscoveryGuard: { args: null; result: CastAnswer };
  /** Opens a "content://" file for the gateway, which reads it as "fd://" + fd + "/" + name. */
  openLocalFileLease: { args: { uri: string }; result: CastAnswer<{ leaseId: string; fd: number }> };
  closeLocalFileLease: { args: { leaseId: string }; result: CastAnswer };
  /** Keeps the host running without a page. */
  startGatewayGuard: { args: { mediaTitle: string; receiverName: string }; result: CastAnswer };
  stopGatewayGuard: { args: null; result: CastAnswer };
  /** Keeps what a receiver was given, for the next page and in memory alone; null: nothing any more. */
  keepRunningCast: { args: { text: string | null }; result: CastAnswer };
  readRunningCast: { args: null; result: CastAnswer<{ text: string | null }> };
  /** Makes H.264 video of a source, from the position on, at a port of this machine. */
  startAirPlayVideoSession: { args: AirPlayVideo; result: CastAnswer<{ port: number }> };
  /** The same with five seconds of test video. */
  startAirPlayVideoProbe: { args: null; result: CastAnswer<{ port: number }> };
  stopAirPlayVideoProducer: { args: null; result: CastAnswer };
};

export interface CastReceiver {
  readonly id: string;
  readonly name: string;
  readonly address?: string;
  readonly port?: number;
  readonly model?: string;
  readonly description?: string;
}

/** `connection` and `playback` are names of `CastConnectionState` and `CastPlaybackState`. */
export interface CastSessionReport {
  readonly generationId: number;
  /** Of the load that it speaks of. */
  readonly requestId: number;
  readonly deviceId?: string;
  readonly deviceName?: string;
  readonly deviceAddress?: string;
  readonly connection: string;
  readonly playback: string;
  readonly sessionId?: string;
  readonly positionMs: number;
  readonly durationMs?: number;
  readonly volume: number;
  readonly muted: boolean;
  readonly canSeek: boolean;
  readonly errorCode?: string;
  readonly message?: string;
  readonly retryable?: boolean;
}
