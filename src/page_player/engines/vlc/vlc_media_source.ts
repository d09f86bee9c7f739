import type { VlcSourceMap } from "../../../shared/channels/vlc_player.ts";

/** A film as the engine takes it. Its headers are secret: never log it. */
export interface VlcMediaSource {
  readonly uri: string;
  readonly httpHeaders: ReadonlyMap<string, string>;
  /** Such as ":network-caching=25000". */
  readonly mediaOptions: readonly string[];
  /** Milliseconds. */
  readonly startPosition: number;
  readonly title: string | null;
  readonly artworkUri: string | null;
}

export function vlcSourceToMap(source: VlcMediaSource): VlcSourceMap {
  const { uri, httpHeaders, mediaOptions, startPosition, title, artworkUri } = source;
  return {
    uri,
    autoPlay: true,
    httpHeaders: Object.fromEntries(httpHeaders),
    ...(mediaOptions.length > 0 && { mediaOptions }),
    ...(startPosition > 0 && { startPosition: Math.trunc(startPosition) }),
    ...(title !== null && { title }),
    ...(artworkUri !== null && { artworkUri }),
  };
}
