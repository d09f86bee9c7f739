type Track = { index: number; label: string | null; language: string | null };

/** Two tracks may share a language or a label, so the name only counts where no track has the index. */
export function chooseTrack<T extends Track>(
  tracks: readonly T[],
  { index, name }: { index?: number | null; name?: string | null },
): T | null {
  return (
    tracks.find((track) => track.index === index) ??
    (name ? tracks.find((track) => track.language === name || track.label === name) : undefined) ??
    null
  );
}
