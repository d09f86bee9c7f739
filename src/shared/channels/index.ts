/*
 * Ties channel names to the contracts of their methods and events, so that a call with a wrong
 * method, argument or result fails to compile. There is one table for each side that answers, and
 * one for the streams that the platform emits. The two peer types at the end combine these tables:
 * what one end may call is what the other must handle, so the first two arguments of `TypedPeer`
 * swap places while the events stay the same. `PageContracts` is in neither peer.
 */
import type { BrowserCalls, ViewEvent } from "../browser_service.ts";
import type { channelNames } from "../channel_names.ts";
import type { MediaCalls, OriginRefusal } from "../media_service/index.ts";
import type { AdCalls } from "./ads.ts";
import type { AppUpdateCalls, AppUpdatePageCalls } from "./app_update.ts";
import type { ApplicationCalls, ApplicationNoticeCalls } from "./application.ts";
import type { CastCalls, CastReceiver, CastSessionReport } from "./cast.ts";
import type { TypedPeer } from "./contract.ts";
import type { DiscoverySocketCalls, DiscoverySocketEvent } from "./discovery_sockets.ts";
import type { FileCalls } from "./files.ts";
import type { FolderCalls } from "./folders.ts";
import type { LineCalls } from "./line.ts";
import type { NativePlayerCalls, NativePlayerReports } from "./native_player.ts";
import type { NativeUtilityCalls, NativeUtilityPageCalls } from "./native_utilities.ts";
import type {
  KeyedPlayerEvent,
  PlayerHostCalls,
  PlayerNoticeCalls,
  PlayerPageCalls,
  VideoEventsName,
} from "./player.ts";
import type { PreferenceCalls } from "./preferences.ts";
import type { PushCalls, PushMessage } from "./push.ts";
import type { RendererCalls, RendererPageCalls } from "./renderer_select.ts";
import type { SettingCalls } from "./settings.ts";
import type { VlcEventsName, VlcPlayerCalls, VlcPlayerEvent } from "./vlc_player.ts";

export type { Caller, Handlers } from "./contract.ts";

/** What the host answers. */
export interface HostContracts {
  /**
   * Computed keys work here because `channelNames` is declared `as const`: each value has a
   * literal type, where a plain `string` couldn't name a member.
   */
  [channelNames.ads]: AdCalls;
  [channelNames.application]: ApplicationCalls;
  [channelNames.appUpdate]: AppUpdateCalls;
  [channelNames.browser]: BrowserCalls;
  [channelNames.cast]: CastCalls;
  [channelNames.discoverySockets]: DiscoverySocketCalls;
  [channelNames.files]: FileCalls;
  [channelNames.folders]: FolderCalls;
  [channelNames.line]: LineCalls;
  [channelNames.media]: MediaCalls;
  [channelNames.nativeUtilities]: NativeUtilityCalls;
  [channelNames.player]: PlayerHostCalls;
  [channelNames.preferences]: PreferenceCalls;
  [channelNames.push]: PushCalls;
  [channelNames.rendererSelect]: RendererCalls;
  [channelNames.settings]: SettingCalls;
}

/** What platform code beside the application answers, in the page. */
export interface PageContracts {
  [channelNames.appUpdate]: AppUpdatePageCalls;
  [channelNames.nativePlayer]: NativePlayerCalls;
  [channelNames.nativeUtilities]: NativeUtilityPageCalls;
  /**
   * This channel stands in all three tables with a different contract in each, so the side that
   * answers decides which methods exist, not the name alone.
   */
  [channelNames.player]: PlayerPageCalls;
  [channelNames.rendererSelect]: RendererPageCalls;
  [channelNames.vlcPlayer]: VlcPlayerCalls;
}

/** What the application answers when the platform calls it. */
export interface ApplicationContracts {
  /**
   * The host answers this channel too, with `ApplicationCalls`; here are the calls that go the
   * other way, from host to page.
   */
  [channelNames.application]: ApplicationNoticeCalls;
  [channelNames.nativePlayer]: NativePlayerReports;
  [channelNames.player]: PlayerNoticeCalls;
}

/** Most channels never call the application. */
export type ApplicationContract<N> = N extends keyof ApplicationContracts ? ApplicationContracts[N] : unknown;

/** What the platform tells whoever listens, by stream. */
export interface PlatformEvents {
  /**
   * The same name also carries calls in `HostContracts`; what is listed here has no answer, as
   * `emit` returns nothing.
   */
  [channelNames.browser]: ViewEvent;
  /** Each time all that are there. */
  [channelNames.castDevices]: readonly CastReceiver[];
  [channelNames.castSession]: CastSessionReport;
  [channelNames.discoveryAnswers]: DiscoverySocketEvent;
  [channelNames.media]: OriginRefusal;
  [channelNames.push]: PushMessage;
  /**
   * An index signature: the names of these streams aren't fixed, and each one that fits
   * `VideoEventsName` carries this type of event.
   */
  [videoEvents: VideoEventsName]: KeyedPlayerEvent;
  [vlcEvents: VlcEventsName]: VlcPlayerEvent;
}

/** The page's end of the connection. */
export type PagePeer = TypedPeer<HostContracts, ApplicationContracts, PlatformEvents>;
/** The host's end of the connection. */
export type HostPeer = TypedPeer<ApplicationContracts, HostContracts, PlatformEvents>;
