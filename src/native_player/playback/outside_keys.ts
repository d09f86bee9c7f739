import { hearMediaKeys } from "../../browser_platform/media_engine/media_keys.ts";
import type { MediaServiceClient } from "../../browser_platform/media_engine/media_service_client.ts";
import type { NativePlayerLaunch } from "../../shared/native_player.ts";
import type { Playback } from "./native_playback.ts";

const owner = "native player artwork";

/** Media keys and the system's notice of what plays, with its picture, until the signal ends it. */
export async function hearOutsideKeys(
  service: MediaServiceClient,
  playback: Playback,
  { title, subtitle, artwork }: NativePlayerLaunch,
  signal: AbortSignal,
): Promise<void> {
  const picture = artwork && /^https?:/i.test(artwork) ? await relayed(service, artwork) : null;
  if (signal.aborted) return;
  const release = hearMediaKeys({
    video: playback.video,
    title,
    author: subtitle,
    artwork: picture,
    play: () => void playback.play(),
    pause: () => playback.pause(),
    seek: (positionMs) => playback.seek(positionMs),
  });
  signal.addEventListener("abort", release);
}

/** A page may only show pictures that its own host delivers. */
async function relayed(service: MediaServiceClient, url: string): Promise<string | null> {
  try {
    await service.call("release", { owner });
    const source = { url, kind: "network" } as const;
    const { path } = await service.call("register", { owner, source, isMedium: false });
    return new URL(path, location.origin).href;
  } catch {
    return null;
  }
}
