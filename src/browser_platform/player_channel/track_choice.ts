type Track = { index: number; label: string | null; language: string | null };

/**
 * Two tracks may share a language or a label, so the index decides. But who read it in a manifest may have counted tracks
 * that can't be played here: it only counts among the tracks of the name, if there are any.
 */
export function chooseTrack<T extends Track>(
  tracks: readonly T[],
  { index, name }: { index?: number | null; name?: string | null },
): T | null {
  const named = name ? tracks.filter((track) => track.language === name || track.label === name) : [];
  const inPlace = (track: T) => track.index === index;
  return named.find(inPlace) ?? named[0] ?? tracks.find(inPlace) ?? null;
}
