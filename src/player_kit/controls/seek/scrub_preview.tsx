import { useSignal } from "@preact/signals";
import { useEffect, useRef } from "preact/hooks";
import type { ControlledPlayback } from "../controlled_playback.ts";
import { formatDuration } from "../format_duration.ts";

const pictureWidth = 320;

interface ScrubPreviewProps {
  readonly playback: ControlledPlayback;
  readonly positionMs: number;
  /** Of the whole length, 0 to 1. */
  readonly share: number;
  readonly hasHours?: boolean;
}

/** What there is at a place of the film: its time and, as soon as it is there, its picture. */
export function ScrubPreview({ playback, positionMs, share, hasHours }: ScrubPreviewProps) {
  const picture = useSignal<string | null>(null);
  const wanted = useRef<number | null>(null);
  const isAsking = useRef(false);
  const isGone = useRef(false);

  // Near places share a picture; one is asked for at a time, the latest place first
  const step = Math.max(2000, playback.durationMs / 300);
  const place = Math.round(positionMs / step) * step;
  useEffect(() => {
    wanted.current = place;
    if (!isAsking.current) void ask();
  }, [place]);
  useEffect(
    () => () => {
      isGone.current = true;
      if (picture.value) URL.revokeObjectURL(picture.value);
    },
    [],
  );

  const ask = async () => {
    isAsking.current = true;
    while (wanted.current !== null && !isGone.current) {
      const next = wanted.current;
      wanted.current = null;
      const bytes = await playback.thumbnail(Math.min(next, playback.durationMs - 500), pictureWidth);
      if (!bytes || isGone.current) break;
      if (picture.value) URL.revokeObjectURL(picture.value);
      picture.value = URL.createObjectURL(new Blob([bytes as BlobPart], { type: "image/jpeg" }));
    }
    isAsking.current = false;
  };

  return (
    <div class="scrub-preview" style={{ "--share": share }} data-picture={picture.value !== null || undefined}>
      {picture.value && <img src={picture.value} alt="" />}
      <span>{formatDuration(positionMs, hasHours)}</span>
    </div>
  );
}
