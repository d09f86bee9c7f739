import type { DataSource } from "../../engine_source.ts";
import { isAdaptive } from "../media_options.ts";
import type { VlcController } from "../vlc_controller.ts";
import type { VlcTrack } from "../vlc_media_info.ts";

/** A film in the engine, as the choice of its tracks sees it. */
export interface PlayedMedium {
  readonly controller: VlcController;
  readonly source: DataSource;
  /** Comes when another film takes its place. */
  readonly signal: AbortSignal;
  /** What the application asked for last. */
  readonly wantsPlaying: boolean;
}

/** The engine may lose its place in a file when another of its tracks is taken. */
export async function inSamePlace(medium: PlayedMedium, select: () => Promise<void>): Promise<void> {
  const { controller, source, wantsPlaying } = medium;
  const { position, isSeekable } = controller.value.peek();
  await select();
  if (source.liveStream || isAdaptive(source) || !isSeekable || position === 0) return;
  await controller.seekTo(position);
  if (wantsPlaying) await controller.play();
}

/** The indexed track where the name fits it, since two may share a name; else the first that the name fits. */
export function findTrack(
  tracks: readonly VlcTrack[],
  name: string | null,
  indexed: VlcTrack | undefined,
): VlcTrack | undefined {
  const wanted = plain(name);
  const named =
    wanted === "" ? [] : tracks.filter((track) => [plain(track.name), plain(track.language)].includes(wanted));
  return indexed && named.includes(indexed) ? indexed : (named[0] ?? indexed);
}

export function isSelectable({ id }: { readonly id: number }): boolean {
  return id >= 0;
}

function plain(text: string | null): string {
  return text?.trim().toLowerCase() ?? "";
}
