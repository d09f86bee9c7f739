import { channelNames } from "../channel_names.ts";

type View = { viewId: number };

export type VlcVideoFit = "fill" | "contain" | "cover";
export type VlcPlaybackState = "idle" | "opening" | "buffering" | "playing" | "paused" | "stopped" | "ended" | "error";

export type VlcTrackMap = { id: number; name: string | null; language: string | null };

export type VlcTrackInfoMap = {
  id: number;
  type: string;
  codec: string | null;
  language: string | null;
  bitrate: number | null;
  width: number | null;
  height: number | null;
  channels: number | null;
  sampleRate: number | null;
};

export type VlcMediaInfoMap = {
  title: string | null;
  artist: string | null;
  album: string | null;
  /** Milliseconds. */
  duration: number;
  videoTracks: readonly VlcTrackInfoMap[];
  audioTracks: readonly VlcTrackInfoMap[];
  subtitleTracks: readonly VlcTrackInfoMap[];
};

/** A film for a player. Its headers are secret. */
export type VlcSourceMap = {
  uri: string;
  autoPlay: boolean;
  httpHeaders: Readonly<Record<string, string>>;
  /** Such as ":network-caching=25000". */
  mediaOptions?: readonly string[];
  /** Milliseconds. */
  startPosition?: number;
  title?: string;
  artworkUri?: string;
};

/** Players that live in views of their own. Times in milliseconds, where nothing else is said. */
export type VlcPlayerCalls = {
  setSource: { args: View & VlcSourceMap; result: null };
  play: { args: View; result: null };
  pause: { args: View; result: null };
  stop: { args: View; result: null };
  seekTo: { args: View & { position: number }; result: null };
  /** Per cent, up to 200. */
  setVolume: { args: View & { volume: number }; result: null };
  setPlaybackSpeed: { args: View & { speed: number }; result: null };
  setAudioTrack: { args: View & { id: number }; result: null };
  setSubtitleTrack: { args: View & { id: number }; result: null };
  disableSubtitle: { args: View; result: null };
  /** -1: the player chooses. */
  selectVideoTrack: { args: View & { id: number }; result: null };
  /** Microseconds. */
  setSubtitleDelay: { args: View & { delay: number }; result: null };
  setFit: { args: View & { fit: VlcVideoFit }; result: null };
  getAudioTracks: { args: View; result: readonly VlcTrackMap[] };
  getSubtitleTracks: { args: View; result: readonly VlcTrackMap[] };
  getMediaInfo: { args: View; result: VlcMediaInfoMap | null };
  /** Also of a player that is gone. */
  dispose: { args: View; result: null };
};

/** What changed in a player. One without an error ends the error before. Times in milliseconds. */
export type VlcPlayerEvent = {
  state?: VlcPlaybackState;
  videoSize?: { width: number; height: number };
  /** 0 to 1. */
  bufferingProgress?: number;
  position?: number;
  duration?: number;
  bufferedPosition?: number;
  volume?: number;
  playbackSpeed?: number;
  /** Microseconds. */
  audioDelay?: number;
  /** Microseconds. */
  subtitleDelay?: number;
  isReady?: boolean;
  isSeekable?: boolean;
  isLive?: boolean;
  error?: { code: string; message: string | null; details: unknown };
};

/** The stream of what happens in one player. */
export function vlcEventsOf(viewId: number) {
  return `${channelNames.vlcPlayer}/events/${viewId}` as const;
}
export type VlcEventsName = ReturnType<typeof vlcEventsOf>;
