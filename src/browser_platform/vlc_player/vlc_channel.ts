/*
 * Leads calls that name a view id to the player of that view, and the player's events back to its
 * listeners. playerViews.create() registers an entry under a new id and returns at once, while the
 * player's module is still loading. The handlers find the entry in the shared map, wait for its
 * player and then act; dispose() takes the entry out.
 */
import type { LocalChannels } from "../../platform/host_client/index.ts";
import type { PlayerViews } from "../../platform/player_views.ts";
import type { Handlers } from "../../shared/channels/index.ts";
import { type VlcPlayerCalls, type VlcPlayerEvent, vlcEventsOf } from "../../shared/channels/vlc_player.ts";
import { PlatformError, type StreamListener } from "../../shared/host_protocol/index.ts";
import type { PlayedSource } from "./played_source.ts";
import type { ViewPlayer, ViewPlayerOptions } from "./view_player.ts";

export type VlcChannelOptions = Pick<ViewPlayerOptions, "service" | "volume"> & {
  addEvents: LocalChannels["addPageEvents"];
};
export type VlcChannel = { handlers: Handlers<VlcPlayerCalls>; playerViews: PlayerViews };

/** Answers the channel of the players that live in views. */
export function createVlcChannel({ addEvents, service, volume }: VlcChannelOptions): VlcChannel {
  // Holds the promise and not the player, so a call that comes before the module has loaded waits
  // instead of failing.
  const players = new Map<number, { player: Promise<ViewPlayer>; stopEvents: () => void }>();
  let lastId = 0;

  // Wraps an action so that an unknown view rejects with "unknown_view". The arguments are handed
  // on whole, viewId included.
  const withPlayer =
    <A, R>(action: (player: ViewPlayer, args: A) => R | Promise<R>) =>
    async (args: A & { viewId: number }): Promise<R> => {
      const entry = players.get(args.viewId);
      if (!entry) throw new PlatformError("unknown_view", `There is no player in view ${args.viewId}`);
      return action(await entry.player, args);
    };
  const withSource = <A, R>(action: (source: PlayedSource, args: A) => R | Promise<R>) =>
    withPlayer(({ source }, args: A) => {
      // The source is looked up after the player is there, at the moment of the call; before the
      // first setSource this is the answer.
      if (!source) throw new PlatformError("no_source", "The player has nothing to play");
      return action(source, args);
    });

  // stop goes through withPlayer, so that without a source it does nothing, where pause fails with
  // "no_source". A subtitle delay of 250,000 arrives at the player as 250 ms. A negative video
  // track id lifts the viewer's choice, which brings back the source's own limit.
  const handlers: Handlers<VlcPlayerCalls> = {
    setSource: withPlayer((player, source) => player.setSource(source)),
    play: withSource((source) => source.play()),
    pause: withSource((source) => source.pause()),
    stop: withPlayer((player) => player.source?.stop()),
    seekTo: withSource((source, { position }) => source.seek(position)),
    setVolume: withPlayer((player, { volume }) => player.set({ volumePercent: volume })),
    setPlaybackSpeed: withPlayer((player, { speed }) => player.set({ speed })),
    setSubtitleDelay: withPlayer((player, { delay }) => player.set({ subtitleDelayMs: delay / 1000 })),
    setFit: withPlayer((player, { fit }) => player.setFit(fit)),
    setAudioTrack: withSource((source, { id }) => source.selectAudio(id)),
    setSubtitleTrack: withSource((source, { id }) => source.showSubtitles(id)),
    disableSubtitle: withSource((source) => source.showSubtitles(null)),
    selectVideoTrack: withSource((source, { id }) => source.limitTo(id < 0 ? null : id)),
    getAudioTracks: withSource((source) => source.audioTracks()),
    getSubtitleTracks: withSource((source) => source.subtitleTracks()),
    getMediaInfo: withSource((source) => source.mediaInfo()),
    async dispose({ viewId }) {
      const entry = players.get(viewId);
      // Deleted before anything is awaited: a second dispose returns here, and other calls to this
      // view are refused from now on.
      if (!players.delete(viewId)) return;
      entry!.stopEvents();
      await (await entry!.player).dispose();
    },
  };

  const playerViews: PlayerViews = {
    create(place, { options, fit }) {
      // Counts up from 1 and never goes back, so a late call for a disposed view can't reach a
      // newer one.
      const viewId = ++lastId;
      const listeners = new Set<StreamListener<VlcPlayerEvent>>();
      // An event that comes while nobody listens is not kept for later listeners.
      const tell = (event: VlcPlayerEvent) => listeners.forEach((listener) => void listener.data(event));
      const player = import("./view_player.ts").then(
        ({ ViewPlayer }) => new ViewPlayer({ service, volume, place, options, fit, tell }),
      );
      const stopEvents = addEvents(vlcEventsOf(viewId), (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      });
      // Entered before the id is returned, so the caller may use the id at once.
      players.set(viewId, { player, stopEvents });
      return viewId;
    },
  };
  return { handlers, playerViews };
}
