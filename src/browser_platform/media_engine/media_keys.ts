/*
 * Connects the browser's media session with one player: it installs action handlers and metadata,
 * and hands back a function that takes them away again. The module-level `owner` holds the symbol
 * of the latest call, so neither a late picture nor an old removal can disturb a newer session.
 * Artwork follows later, as it is first registered with the host.
 */
import type { MediaServiceClient } from "./media_service_client.ts";

export type MediaKeysOptions = {
  service: MediaServiceClient;
  video: HTMLVideoElement;
  title: string | null;
  author?: string | null;
  artwork: string | null;
  play(): void;
  pause(): void;
  seek(positionMs: number): void;
};

const stepSeconds = 10;
const pictureOwner = "system notice";
let owner: symbol | null = null;

/**
 * Commands from outside the page: media keys, headphones, the system's media notice, the picture-in-picture window.
 * They go to whoever asked last, until the answered function is called.
 */
export function hearMediaKeys(options: MediaKeysOptions): () => void {
  const { service, video, title, author, artwork, play, pause, seek } = options;
  const session = navigator.mediaSession;
  if (!session) return () => {};
  const self = Symbol("media keys");
  owner = self;
  // Held at zero: a step of -10 at second 4 gives 0 and not -6000.
  const seekBy = (seconds: number) => seek(Math.max(0, Math.round((video.currentTime + seconds) * 1000)));
  const handlers: Partial<Record<MediaSessionAction, MediaSessionActionHandler>> = {
    play,
    pause,
    seekto: ({ seekTime }) => seek(Math.round((seekTime ?? 0) * 1000)),
    seekbackward: ({ seekOffset }) => seekBy(-(seekOffset ?? stepSeconds)),
    seekforward: ({ seekOffset }) => seekBy(seekOffset ?? stepSeconds),
  };
  const set = (action: string, handler: MediaSessionActionHandler | null) => {
    try {
      session.setActionHandler(action as MediaSessionAction, handler);
    } catch {
      // A browser that doesn't know the action
    }
  };
  for (const [action, handler] of Object.entries(handlers)) set(action, handler);
  const about = { title: title ?? "", artist: author ?? "" };
  session.metadata = title === null ? null : new MediaMetadata(about);
  if (title !== null && artwork && /^https?:/i.test(artwork)) {
    void relayed(service, artwork).then((src) => {
      // By now a newer call may have taken over, or the returned function may have set `owner` to
      // null; in both cases the picture is dropped.
      if (owner === self && src) session.metadata = new MediaMetadata({ ...about, artwork: [{ src }] });
    });
  }
  return () => {
    // The handlers now in place belong to a newer call, and removing them would cut off its
    // player.
    if (owner !== self) return;
    owner = null;
    for (const action of Object.keys(handlers)) set(action, null);
    session.metadata = null;
  };
}

/** A page may only show pictures that its own host delivers. */
async function relayed(service: MediaServiceClient, url: string): Promise<string | null> {
  try {
    // All pictures share one owner, so the release has to come before the registration.
    await service.call("release", { owner: pictureOwner });
    const source = { url, kind: "network" } as const;
    const { path } = await service.call("register", { owner: pictureOwner, source, isMedium: false });
    return new URL(path, location.origin).href;
  } catch {
    // Without a picture the notice keeps its title and artist.
    return null;
  }
}
