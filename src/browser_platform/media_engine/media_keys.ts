export type MediaKeysOptions = {
  video: HTMLVideoElement;
  title: string | null;
  author?: string | null;
  artwork: string | null;
  play(): void;
  pause(): void;
  seek(positionMs: number): void;
};

const STEP_SECONDS = 10;
let owner: symbol | null = null;

/**
 * Commands from outside the page: media keys, headphones, the system's media notice, the picture-in-picture window.
 * They go to whoever asked last, until the answered function is called.
 */
export function hearMediaKeys({ video, title, author, artwork, play, pause, seek }: MediaKeysOptions): () => void {
  const session = navigator.mediaSession;
  if (!session) return () => {};
  const self = Symbol("media keys");
  owner = self;
  const seekBy = (seconds: number) => seek(Math.max(0, Math.round((video.currentTime + seconds) * 1000)));
  const handlers: Partial<Record<MediaSessionAction, MediaSessionActionHandler>> = {
    play,
    pause,
    seekto: ({ seekTime }) => seek(Math.round((seekTime ?? 0) * 1000)),
    seekbackward: ({ seekOffset }) => seekBy(-(seekOffset ?? STEP_SECONDS)),
    seekforward: ({ seekOffset }) => seekBy(seekOffset ?? STEP_SECONDS),
  };
  const set = (action: string, handler: MediaSessionActionHandler | null) => {
    try {
      session.setActionHandler(action as MediaSessionAction, handler);
    } catch {
      // A browser that doesn't know the action
    }
  };
  for (const [action, handler] of Object.entries(handlers)) set(action, handler);
  session.metadata =
    title === null
      ? null
      : new MediaMetadata({ title, artist: author ?? "", artwork: artwork === null ? [] : [{ src: artwork }] });
  return () => {
    if (owner !== self) return;
    owner = null;
    for (const action of Object.keys(handlers)) set(action, null);
    session.metadata = null;
  };
}
