import type {
  NativePlayerLaunch,
  NativePlayerReport,
  NativePlayerStatus,
  NativeSubtitleEntry,
  NativeTorrentStats,
} from "../native_player.ts";

/** Left, top, right and bottom, in pixels of the page. */
export type KeepClearRect = readonly [number, number, number, number];

/** With its text it was made for the viewer; with the address of it, it came by itself. */
export type AddedSubtitle =
  | { label: string; language?: string | null; content: string; uri?: undefined }
  | (NativeSubtitleEntry & { content?: undefined });

/** What the application asks of the full-screen player. */
export type NativePlayerCalls = {
  open: { args: NativePlayerLaunch; result: null };
  /** Another medium for a player that shows. */
  load: { args: NativePlayerLaunch; result: null };
  close: { args: null; result: null };
  /** True only when the mini window shows. */
  minimize: { args: null; result: boolean };
  retry: { args: null; result: null };
  showApp: { args: null; result: null };
  resume: { args: null; result: null };
  /** The film goes on elsewhere, such as on a television. */
  pause: { args: null; result: null };
  playFrom: { args: { positionMs: number }; result: null };
  message: { args: { text: string }; result: null };
  status: { args: NativePlayerStatus; result: null };
  episodeSteps: { args: { hasPrevious: boolean; hasNext: boolean }; result: null };
  torrentStats: { args: NativeTorrentStats; result: null };
  /** Selects what was made for the viewer. Anything else is one more to choose from. */
  addSubtitle: { args: AddedSubtitle; result: null };
  miniLayout: { args: { keepClear: readonly KeepClearRect[]; bottomInset: null }; result: null };
  adShowing: { args: boolean; result: null };
  /** "applied", "unchanged", "unsupported", "incompatible" and a reason; anything else is a failure. */
  renew: { args: { uri: string; headers: Record<string, string> }; result: string };
};

/** What the full-screen player tells the application. */
export type NativePlayerReports = {
  event: { args: NativePlayerReport; result: null };
};
