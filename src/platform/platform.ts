import type {
  ApplicationContract,
  Caller,
  Handlers,
  HostContracts,
  PageContracts,
  PlatformEvents,
} from "../shared/channels/index.ts";
import type { StreamListener } from "../shared/host_protocol/index.ts";
import type { BackgroundWork } from "./background.ts";
import type { Device, PackageInformation } from "./device.ts";
import type { Directories, FileService } from "./files.ts";
import type { PageHistory } from "./history.ts";
import type { HttpClient } from "./http.ts";
import type { Lifecycle } from "./lifecycle.ts";
import type { Line } from "./line.ts";
import type { MediaVolume } from "./media_volume.ts";
import type { CoreLibrary } from "./native_core.ts";
import type { LocalNotifications, PushMessaging } from "./notifications.ts";
import type { Permissions } from "./permissions.ts";
import type { PlayerViews } from "./player_views.ts";
import type { Preferences } from "./preferences.ts";
import type { Sharing } from "./sharing.ts";
import type { VideoSurfaces } from "./video_surfaces.ts";
import type { WindowControls } from "./window.ts";

/**
 * Everything outside the application. Refusals are `PlatformError`s; a method that the platform doesn't have is a
 * `MissingMethodError`.
 */
export interface Platform {
  readonly core: CoreLibrary;
  readonly preferences: Preferences;
  readonly directories: Directories;
  readonly files: FileService;
  /** Makes a client that shares no state with others. Certificates are always verified. */
  createHttpClient(): HttpClient;
  readonly line: Line;
  readonly device: Device;
  readonly package: PackageInformation;
  /** No other page was served since the host was started. */
  readonly isFirstPage: boolean;
  readonly lifecycle: Lifecycle;
  readonly window: WindowControls;
  readonly history: PageHistory;
  readonly mediaVolume: MediaVolume;
  readonly videoSurfaces: VideoSurfaces;
  readonly playerViews: PlayerViews;
  readonly background: BackgroundWork;
  readonly sharing: Sharing;
  readonly permissions: Permissions;
  readonly localNotifications: LocalNotifications;
  readonly push: PushMessaging;
  channel<N extends ChannelName>(name: N): MethodChannel<N>;
  events<N extends keyof PlatformEvents>(name: N): EventChannel<PlatformEvents[N]>;
}

type PlatformContracts = HostContracts & PageContracts;
export type ChannelName = keyof PlatformContracts;

/** A named channel to platform code, whether that runs in the page or in the host. */
export interface MethodChannel<N extends ChannelName> {
  readonly invoke: Caller<PlatformContracts[N]>;
  /** Answers the platform's calls into the application, until the answered function is called. */
  handle(handlers: Handlers<ApplicationContract<N>>): () => void;
}

export interface EventChannel<Event> {
  listen(listener: StreamListener<Event>): () => void;
}

let current: Platform | null = null;

export function platform(): Platform {
  if (!current) throw new Error("The platform is not set up yet");
  return current;
}

export function setPlatform(next: Platform | null): void {
  current = next;
}
