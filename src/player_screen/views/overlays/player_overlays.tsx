import { useComputed } from "@preact/signals";
import type { TarvixController } from "../../../page_player/controller/tarvix_controller.ts";
import { lineText } from "../../../player_kit/controls/notices/line_text.ts";
import type { PlayerPageController } from "../../page/player_page_controller.ts";
import { isFailed } from "../../playback/playback_status.ts";
import { SearchingSourceOverlay } from "./searching_source_overlay.tsx";
import { SourcesExhaustedOverlay } from "./sources_exhausted_overlay.tsx";

interface PageProps {
  readonly page: PlayerPageController;
}

/** What the page is doing as long as there is no player on it, or why nothing plays. */
export function WaitingForPlayer({ page }: PageProps) {
  const phase = page.status.value;
  if (isFailed(phase)) return <Exhausted page={page} errorText={null} onPickSource={null} />;
  // In the full-screen player, behind something that was opened from there
  if (phase === "playing" || phase === "buffering") return null;
  return <Searching page={page} hasCancel />;
}

/** Nothing of the player on the page is to be seen. */
export function isFilmCovered({ status, controller }: PlayerPageController): boolean {
  const phase = status.value;
  return phase === "switching" || isFailed(phase) || errorOf(controller.value) !== null;
}

/** Over the film while another source is looked for, or when there is none that plays. */
export function PlayerOverlay({ page, onPickSource }: PageProps & { readonly onPickSource: () => void }) {
  const isCovered = useComputed(() => isFilmCovered(page)).value;
  const phase = page.status.value;
  if (!isCovered) return null;
  if (phase === "switching") return <Searching page={page} hasCancel />;
  if (!isFailed(phase) && page.autoAdvance.value) return <Searching page={page} hasCancel={false} />;
  return <Exhausted page={page} errorText={errorOf(page.controller.value)} onPickSource={onPickSource} />;
}

function errorOf(controller: TarvixController | null): string | null {
  return controller?.displayValue.value.errorDescription ?? null;
}

/** At once, and not out of full screen only. */
function leave(page: PlayerPageController): void {
  const controller = page.controller.peek();
  if (controller?.state.isFullScreen.peek()) controller.exitFullScreen();
  void page.requestClose();
}

function Searching({ page, hasCancel }: PageProps & { readonly hasCancel: boolean }) {
  return (
    <SearchingSourceOverlay
      statusText={lineText() ?? page.statusLine.value}
      progressText={page.statusProgressText.value}
      onCancel={hasCancel ? () => leave(page) : null}
    />
  );
}

interface ExhaustedProps extends PageProps {
  /** What the player itself says. */
  readonly errorText: string | null;
  readonly onPickSource: (() => void) | null;
}

function Exhausted({ page, errorText, onPickSource }: ExhaustedProps) {
  return (
    <SourcesExhaustedOverlay
      message={page.errorDetail.value ?? errorText}
      onRetryAll={() => void page.retryAllSources()}
      onPickSource={onPickSource}
      onBack={() => leave(page)}
    />
  );
}
