/*
 * Opens the connection to the host and assembles from it the one object that gives the application
 * its platform. The order matters: the connection yields the peer, the link wraps that peer and
 * the core frames, the host services are built on the link, and the page's own channels are then
 * added to those services. Both players share one media service client and one volume. The result
 * spreads the host services and lays the browser's own parts over them.
 */
import { createHostServices, type HostLink, type LocalChannels } from "../platform/host_client/index.ts";
import { createRelayTransport } from "../platform/host_client/relay_transport.ts";
import type { Platform } from "../platform/platform.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { CoreFrame } from "../shared/host_protocol/index.ts";
import { pick, showDialog } from "../ui_kit/index.ts";
import { createBackgroundWork } from "./background/background.ts";
import { createBrowserHistory } from "./browser_history.ts";
import { connectToHost, type HostConnection, isHostHere } from "./connection.ts";
import { createDeviceFileHandlers } from "./device_files.ts";
import { createDownloadNotices } from "./download_notices.tsx";
import { measureRefreshRate } from "./frame_timings.ts";
import { createPageLifecycle } from "./lifecycle.ts";
import { createMediaServiceClient, type MediaServiceClient } from "./media_engine/media_service_client.ts";
import { createLocalNotifications, createPushMessaging } from "./notifications.ts";
import { pageKeyHeaders } from "./page_key.ts";
import { createPermissions } from "./permissions.ts";
import { createPlayerChannel } from "./player_channel/player_channel.ts";
import { createSharing } from "./sharing.ts";
import { createVlcChannel } from "./vlc_player/vlc_channel.ts";
import { createWindowControls, setCutoutCovered } from "./window_controls.ts";

/** The platform in a browser; `addPageChannel` adds platform code that runs in the page, such as the player's. */
export type PagePlatform = Platform & LocalChannels & { readonly mediaService: MediaServiceClient };

/** Connects to the host and builds the platform on it. */
export async function openPagePlatform(
  onFault: (error: unknown) => void,
): Promise<{ platform: PagePlatform; connection: HostConnection }> {
  // A core frame that comes before `onCore` has been called ends in this empty function and is
  // dropped. The callback given to the connection reads the variable at each frame, so a listener
  // set later takes over without a new connection.
  let listener: (frame: CoreFrame) => void = () => {};
  const connection = await connectToHost({ onFault, onCore: (frame) => listener(frame) });
  const link: HostLink = {
    peer: connection.peer,
    // There is room for one listener: a second call replaces the first.
    onCore(next) {
      listener = next;
    },
  };
  return { platform: await createPagePlatform(link, connection.leave), connection };
}

async function createPagePlatform(link: HostLink, leave: () => void): Promise<PagePlatform> {
  const { peer } = link;
  // The page key is read once, here, so a key stored afterwards doesn't reach the headers handed
  // to this transport.
  const services = await createHostServices(link, createRelayTransport(location.origin, pageKeyHeaders()));
  const mediaService = createMediaServiceClient(peer, services.line);
  const { addPageEvents: addEvents, mediaVolume: volume } = services;
  const { handlers, videoSurfaces } = createPlayerChannel({ addEvents, service: mediaService, volume });
  const player = services.addPageChannel(channelNames.player, {
    ...handlers,
    ...createDownloadNotices({
      // `player` is still unassigned while its own handlers are being built; this works because
      // the arrow function reads it only when it is called. A call during that construction would
      // throw.
      pauseAll: (kind): Promise<void> => player.call(`${kind}DownloadAction`, "pauseAll"),
      isConnected: () => !peer.closed,
    }),
    ...createDeviceFileHandlers(peer),
    setDisplayCutoutMode: ({ fullscreen }) => setCutoutCovered(fullscreen),
  });
  const vlc = createVlcChannel({ addEvents, service: mediaService, volume });
  services.addPageChannel(channelNames.vlcPlayer, vlc.handlers);
  services.addPageChannel(channelNames.nativeUtilities, {
    // "shortEdges" gives true; any other mode gives false.
    changeDisplayCutout: ({ modeCutout }) => setCutoutCovered(modeCutout === "shortEdges"),
  });
  services.addPageChannel(channelNames.rendererSelect, { refreshHz: measureRefreshRate });
  services.addPageChannel(channelNames.appUpdate, { openInstallSettings: explainInstalling });
  // Order counts in both spreads: keys written after them replace those of the same name from the
  // services, and `device` keeps the remaining fields that the services gave it.
  return {
    ...services,
    mediaService,
    videoSurfaces,
    playerViews: vlc.playerViews,
    background: createBackgroundWork(),
    device: {
      ...services.device,
      hasFiles: isHostHere(),
      locale: navigator.language,
      userAgent: navigator.userAgent,
    },
    lifecycle: createPageLifecycle(peer, leave),
    window: createWindowControls(),
    history: createBrowserHistory(),
    sharing: createSharing(),
    permissions: createPermissions(peer),
    localNotifications: createLocalNotifications(),
    push: createPushMessaging(peer),
  };
}

/** The switch is the host's: a page must not be able to allow itself to install anything. */
function explainInstalling(): void {
  showDialog({
    title: () => pick("Instalar actualizaciones", "Installing updates"),
    content: () =>
      pick(
        "Este equipo no permite que Lumora se actualice. Pon «updatesAllowed» en true en settings.json, en la carpeta de datos de Lumora, comprueba que se puede escribir en ella y reinicia Lumora.",
        "This device doesn't let Lumora update itself. Set “updatesAllowed” to true in settings.json in Lumora's data folder, make sure that the folder can be written to, and restart Lumora.",
      ),
  });
}
