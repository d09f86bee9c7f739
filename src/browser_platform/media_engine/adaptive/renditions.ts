import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";

type Track = shaka.extern.Track;

/** One sound to choose, with the rendition that carries it on with the present picture. */
export interface Sound {
  readonly track: Track;
  readonly active: boolean;
}

/** An HLS stream may have the same sound once for each quality: it counts once. In DASH each set is a sound. */
export function soundsOf(tracks: readonly Track[]): Sound[] {
  const playing = tracks.find(({ active }) => active);
  const sounds = Map.groupBy(
    tracks.filter(({ audioId }) => audioId !== null).toSorted((a, b) => a.audioId! - b.audioId!),
    soundOf,
  );
  return [...sounds].map(([sound, carriers]) => ({
    track: playing ? carriers.reduce((best, track) => (isNearer(track, best, playing) ? track : best)) : carriers[0]!,
    active: playing !== undefined && sound === soundOf(playing),
  }));
}

/** The qualities in which the present sound can be had, each once. */
export function picturesOf(tracks: readonly Track[]): Track[] {
  const playing = tracks.find(({ active }) => active);
  const carriers = tracks.filter((track) => !playing || soundOf(track) === soundOf(playing));
  const pictures = Map.groupBy(carriers, ({ id, videoId }) => videoId ?? `sound ${id}`);
  return [...pictures.values()].map((same) => same.find(({ active }) => active) ?? same[0]!);
}

function soundOf({ audioId, audioGroupId, language, label, audioRoles }: Track): string {
  return audioId === null ? "" : JSON.stringify([audioGroupId, language, label, audioRoles?.toSorted()]);
}

function isNearer(track: Track, best: Track, playing: Track): boolean {
  const isSame = ({ videoId }: Track) => videoId === playing.videoId;
  if (isSame(track) !== isSame(best)) return isSame(track);
  const distance = ({ bandwidth }: Track) => Math.abs(bandwidth - playing.bandwidth);
  return distance(track) < distance(best);
}
