import type { PagePlatform } from "../browser_platform/page_platform.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { MethodHandler } from "../shared/host_protocol/index.ts";
import type {
  NativePlayerLaunch,
  NativePlayerReport,
  NativePlayerStatus,
  NativeTorrentStats,
} from "../shared/native_player.ts";
import type { AddedSubtitle } from "./playback/subtitle_tracks.ts";

/**
 * Answers for the full-screen player. The player itself is fetched when it is first wanted; the answered function ends
 * it, with whatever plays.
 */
export function addNativePlayerChannel(platform: PagePlatform): () => void {
  const { mediaService: service, mediaVolume: volume, preferences } = platform;
  const report = (event: NativePlayerReport) => {
    // Without anybody who listens there is nobody to miss it
    void channel.call("event", event).catch(() => {});
  };
  const load = async () => {
    const [{ NativePlayer }, { drawPlayer }] = await Promise.all([
      import("./native_player.ts"),
      import("./controls/player_view.tsx"),
    ]);
    return new NativePlayer({ service, volume, preferences, report, draw: drawPlayer });
  };
  let loading: ReturnType<typeof load> | null = null;
  const player = () => {
    loading ??= load().catch((error) => {
      loading = null;
      throw error;
    });
    return loading;
  };

  const handlers = {
    open: async (launch: NativePlayerLaunch) => (await player()).open(launch),
    load: async (launch: NativePlayerLaunch) => (await player()).load(launch),
    close: async () => (await player()).close(),
    minimize: async () => (await player()).minimize(),
    expand: async () => (await player()).expand(),
    retry: async () => (await player()).retry(),
    showApp: async () => (await player()).showApp(),
    front: async () => (await player()).bringToFront(),
    resume: async () => (await player()).bringToFront(),
    message: async ({ text }: { text: string }) => (await player()).showMessage(text),
    status: async (status: NativePlayerStatus) => (await player()).setStatus(status),
    episodeSteps: async (steps: { hasPrevious: boolean; hasNext: boolean }) => (await player()).setEpisodeSteps(steps),
    torrentStats: async (stats: NativeTorrentStats) => (await player()).setTorrentStats(stats),
    addSubtitle: async (subtitle: AddedSubtitle) => (await player()).addSubtitle(subtitle),
    miniLayout: async ({ keepClear }: { keepClear: [number, number, number, number][] }) =>
      (await player()).keepMiniClearOf(keepClear),
    adShowing: async (showing: boolean) => (await player()).setAdShowing(showing),
    renew: async ({ uri, headers }: { uri: string; headers: Record<string, string> }) =>
      (await player()).renew(uri, headers),
  } satisfies Record<string, MethodHandler>;
  const channel = platform.addPageChannel(channelNames.nativePlayer, handlers);
  return () => void loading?.then((loaded) => loaded.close());
}
