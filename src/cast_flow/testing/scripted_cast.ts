/*
 * Builds a real CastSession around fakes for the receiver, the gateway, the track sheet and local
 * playback, and puts fake services into the shared registry. The fakes note what they are asked in
 * arrays that a test reads afterwards, while `report` plays the receiver's part by emitting
 * session states. A test steers the answers by changing `script`, `local`, `state` or `engine` as
 * it goes. Registry, platform and log sink are global, and `close` empties the first two again.
 */
import { effect, signal } from "@preact/signals";
import { BroadcastStream } from "../../cast/models/broadcast_stream.ts";
import { type CastDevice, undeclaredCapabilities } from "../../cast/models/cast_device.ts";
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";
import { type CastSessionState, idleCastSessionState } from "../../cast/models/cast_session_state.ts";
import { emptyInfoMedia, type InfoMedia } from "../../content_engine/options/info_media.ts";
import { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { setPlatform } from "../../platform/index.ts";
import { put, removeAll } from "../../services/registry.ts";
import { setLogSink } from "../../shared/log.ts";
import { ItemBox, ProgItem } from "../../shared/messages/index.ts";
import type { TarvixTorrentMetadata } from "../../shared/torrent_status.ts";
import { currentSnackBar, hideSnackBar } from "../../ui_kit/overlays/messages.ts";
import type { OriginAuthorizationFailure } from "../gateway/cast_gateway.ts";
import type { ChosenTracks } from "../session/cast_parts.ts";
import { CastSession } from "../session/cast_session.ts";
import type { LocalPlace } from "../session/local_playback.ts";

export const television: CastDevice = {
  id: "1",
  name: "TV",
  address: "10.0.0.2",
  port: 8009,
  protocol: "googleCast",
  model: null,
  description: null,
  capabilities: undeclaredCapabilities,
  extra: {},
};

export function titleItem(id: string): ItemBox {
  return ItemBox.make({ id, title: `Title ${id}`, type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
}

/**
 * The name goes into both the address and the label, so a source named "gone" has "/gone" in its
 * address, which the fake HTTP client answers with 404. Fields in `more` are spread last and win.
 */
export function source(name: string, more: Partial<InfoMedia> = {}): InfoMedia {
  const url = `https://films.test/${name}.mp4`;
  return { ...emptyInfoMedia, provId: "site", url, urlOpt: url, title: "Film", label: name, ...more };
}

/**
 * The opening box of an MP4 file. Its size field, 0x18, is 24, the length of this whole text, so
 * the two must change together.
 */
const mp4Start = new TextEncoder().encode("\0\0\0\x18ftypisom\0\0\0\0isommp42");

/** Casting with its clock in the test's hands: the receiver does nothing but what it is told to report. */
export function createScriptedCast() {
  setLogSink(null);
  setPlatform({ device: { locale: "en" } } as never);
  const loads: CastMediaRequest[] = [];
  const connects: string[] = [];
  const renewed: string[] = [];
  const saved: (readonly [id: string, seconds: number])[] = [];
  const history: string[] = [];
  const progress = new Map<string, ProgItem>();
  const messages: string[] = [];
  const torrentCalls: string[] = [];
  // Runs once now and again whenever the current snack bar changes, so `messages` holds the texts
  // in the order they appeared.
  const stopMessages = effect(() => {
    const text = currentSnackBar.value?.options.text;
    if (text) messages.push(text);
  });

  // Fills both the list of calls and the map that `readProgress` answers from, so what the session
  // saves can be read back later.
  const saveProgress = async (id: string, seconds: number, ratio: number) => {
    saved.push([id, seconds]);
    progress.set(id, ProgItem.make({ id, seconds, ratio }));
    return true;
  };
  const box = {
    saveProgress,
    readProgress: async (id: string) => progress.get(id) ?? null,
    addHistory: async ({ id }: ItemBox) => history.push(id),
    get: async () => null,
    // Takes the callback but doesn't call it, and gives back an unsubscribe function that does
    // nothing.
    beforeFlush: () => () => {},
  };
  const state = { seekOpt: signal(true), castTrackSelectionOpt: signal(true), currentSite: signal(null) };
  const pages = signal([{ key: "1" }]);
  put("persistentBox", box as never);
  put("appStateController", state as never);
  put("navigator", { pages, currentRoute: signal("/details/1") } as never);
  // A 404 differs in its status only; the body is the start of an MP4 either way.
  put("httpClient", {
    request: async ({ url }: { readonly url: string }) => ({
      ...{ url, status: url.includes("/gone") ? 404 : 200, headers: {} },
      body: [mp4Start],
    }),
  } as never);
  // The real controller and not a fake; `cast` fills it before it asks the session for anything.
  const title = put("mediaOptionsController", new MediaOptionsController());
  const engine = {
    lastPeerStats: { connectedSeeders: 3, connectedLeechers: 0, knownPeers: 3, downloadSpeedBytes: 0 },
    metadata: null as TarvixTorrentMetadata | null,
    listen: () => () => {},
    torrentStorageKey: async (link: string) => link,
    // Reads `metadata` at the time of the call, so a test can set it after the cast was created.
    resolveTorrentMetadata: async () => engine.metadata,
    startTorrentStream: async (link: string, options: { fileIndex: number }, start: { position: number }) => {
      // The position is noted divided by 1000: file 2 of link "x" from 90000 becomes "start x 2 at
      // 90".
      torrentCalls.push(`start ${link} ${options.fileIndex} at ${start.position / 1000}`);
      return "http://127.0.0.1:9/stream";
    },
    joinTorrentStream: async (link: string) => {
      torrentCalls.push(`join ${link}`);
      return "http://127.0.0.1:9/stream";
    },
    stopTorrentSessionIfOwned: async (link: string) => torrentCalls.push(`stop ${link}`),
  };
  put("nativeTorrentEngine", engine as never);

  const local = { place: null as LocalPlace | null, isPaused: false, continuedAt: null as number | null };
  const sessionStates = new BroadcastStream<CastSessionState>();
  const refusals = new BroadcastStream<OriginAuthorizationFailure>();
  // Sends the offered subtitles on as they are and chooses no sound or track inside the film. This
  // is the sheet's answer until a test replaces `pickTracks`.
  const noChange = ({ subtitles }: Pick<ChosenTracks, "subtitles">): ChosenTracks => {
    return { subtitles, audioTrackId: null, hlsSubtitleTrackId: null, disableHlsSubtitles: false };
  };
  // Both functions are looked up on this object at each call, so a test may swap them between two
  // casts.
  const script = {
    /** What the user does with the sheet for tracks. */
    pickTracks: async (question: Pick<ChosenTracks, "subtitles">): Promise<ChosenTracks | null> => noChange(question),
    // Awaited after the request is noted and before "loading" is reported. A version that rejects
    // therefore leaves an entry in `loads` with no report, and one that stays pending holds the
    // session at that point.
    load: async (_request: CastMediaRequest): Promise<void> => {},
  };

  let last = idleCastSessionState("googleCast");
  // Merges into the last state, so a test names only what changes: reporting just `playback` after
  // connecting keeps the device and the connection.
  const report = (change: Partial<CastSessionState>) => {
    last = { ...last, ...change };
    sessionStates.emit(last);
  };
  const session = new CastSession({
    receivers: {
      // A getter, because the answer follows the last report: the latest request once
      // disconnected, null in other states or when nothing was loaded.
      get leftMedia() {
        return last.connection === "disconnected" ? (loads.at(-1) ?? null) : null;
      },
      sessionStates,
      initialize: async () => {},
      connect: async ({ name }) => {
        connects.push(name);
        // Whatever device is asked for, the television above is reported; the name asked for is
        // found in `connects`.
        report({ connection: "connected", playback: "idle", media: null, device: television });
      },
      disconnectCast: async () => report({ connection: "disconnected", playback: "idle", media: null }),
      loadCastMedia: async (media) => {
        loads.push(media);
        await script.load(media);
        report({ media, playback: "loading", failure: null });
      },
      renewCastSource: async (url) => {
        renewed.push(url);
        return "applied";
      },
    },
    gateway: {
      originAuthorizationFailures: refusals,
      preflightRemoteSource: async () => {},
      inspectHlsTracks: async () => {
        return { audioTracks: [], subtitleTracks: [], hlsSegmentFormat: null, hlsVideoSegmentFormat: null };
      },
    },
    tracks: {
      pickCastTracks: (question) => script.pickTracks(question),
      prepareCastSubtitles: async () => [],
      collectPlayerSubtitles: async () => [],
    },
    localPlayback: {
      // Counts as paused only if there was a place to hand over. The place itself stays set, since
      // `canContinue` compares its id later, and that holds only after a handover of the same
      // title.
      handOver: async () => {
        local.isPaused = local.place !== null;
        return local.place;
      },
      canContinue: (id) => local.isPaused && local.place?.progressId === id,
      continueAt: async (position) => {
        local.continuedAt = position;
      },
    },
  });

  // These are the live arrays and objects, so a test that took `loads` out early still sees later
  // entries.
  return {
    ...{
      connects,
      engine,
      history,
      loads,
      local,
      messages,
      noChange,
      progress,
      refusals,
      renewed,
      report,
      saved,
      script,
    },
    ...{ session, state, torrentCalls },
    /** Chooses one of the title's sources for the receiver, as its page does. */
    cast(item: ItemBox, sources: readonly InfoMedia[], index = 0): Promise<void> {
      // The item and its sources have to be set first, as the session is given no more than an
      // index.
      title.setNowPlaying(item);
      title.setOptions(sources);
      return session.castItemOptions(index);
    },
    close(): void {
      // The session goes first, while the services and the platform it was built on are still
      // there.
      session.dispose();
      hideSnackBar();
      stopMessages();
      removeAll();
      setPlatform(null);
    },
  };
}
