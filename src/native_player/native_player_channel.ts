/*
 * Registers the channel through which the application commands the player and hears its events.
 * Each command waits for one shared player, which is fetched together with its view on the first
 * call and kept from then on. Events take the opposite way, as calls on the same channel.
 */
import type { PagePlatform } from "../browser_platform/page_platform.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { NativePlayerReport } from "../shared/native_player.ts";

/**
 * Answers for the full-screen player. The player itself is fetched when it is first wanted; the answered function ends
 * it, with whatever plays.
 */
export function addNativePlayerChannel(platform: PagePlatform): () => void {
  const { mediaService: service, mediaVolume: volume } = platform;
  // Uses `channel`, which is declared further down. That works because a player, and with it the
  // first report, exists only after a call has come in through that channel.
  const report = (event: NativePlayerReport) => {
    // Without anybody who listens there is nobody to miss it
    void channel.call("event", event).catch(() => {});
  };
  const load = async () => {
    const [{ NativePlayer }, { drawPlayer }] = await Promise.all([
      import("./native_player.ts"),
      import("./controls/player_view.tsx"),
    ]);
    return new NativePlayer({ service, volume, report, draw: drawPlayer });
  };
  let loading: ReturnType<typeof load> | null = null;
  const player = () => {
    // The promise is kept rather than the player, so calls that arrive during the fetch share it
    // and don't create a second one. After a failure it is cleared, and the next call tries again,
    // while the present caller still gets the error.
    loading ??= load().catch((error) => {
      loading = null;
      throw error;
    });
    return loading;
  };

  const channel = platform.addPageChannel(channelNames.nativePlayer, {
    open: async (launch) => (await player()).open(launch),
    load: async (launch) => (await player()).load(launch),
    close: async () => (await player()).close(),
    // The boolean goes back as the answer: false if the window couldn't become small.
    minimize: async () => (await player()).minimize(),
    retry: async () => (await player()).retry(),
    showApp: async () => (await player()).showApp(),
    resume: async () => (await player()).bringToFront(),
    pause: async () => (await player()).pause(),
    playFrom: async ({ positionMs }) => (await player()).playFrom(positionMs),
    message: async ({ text }) => (await player()).announced.showMessage(text),
    status: async (status) => (await player()).setStatus(status),
    episodeSteps: async (steps) => (await player()).announced.setEpisodeSteps(steps),
    torrentStats: async (stats) => (await player()).announced.setTorrentStats(stats),
    addSubtitle: async (subtitle) => (await player()).subtitles.add(subtitle),
    miniLayout: async ({ keepClear }) => (await player()).window.keepMiniClearOf(keepClear),
    adShowing: async (showing) => (await player()).setAdShowing(showing),
    renew: async ({ uri, headers }) => (await player()).playback.renew(uri, headers),
  });
  // If no player was ever wanted, nothing is fetched just to close it; one still on its way is
  // closed on arrival.
  return () => void loading?.then((loaded) => loaded.close());
}
