import { useComputed } from "@preact/signals";
import { isFailed } from "../../playback/playback_status.ts";
import type { PlayerPageController } from "../../player_page_controller.ts";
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

/** Over the film while another source is looked for, or when there is none that plays. */
export function PlayerOverlay({ page, onPickSource }: PageProps & { readonly onPickSource: () => void }) {
  const phase = page.status.value;
  const errorText = useComputed(() => page.controller.value?.displayValue.value.errorDescription ?? null).value;
  if (phase === "switching") return <Searching page={page} hasCancel />;
  if (!isFailed(phase) && errorText === null) return null;
  if (!isFailed(phase) && page.autoAdvance.value) return <Searching page={page} hasCancel={false} />;
  return <Exhausted page={page} errorText={errorText} onPickSource={onPickSource} />;
}

function Searching({ page, hasCancel }: PageProps & { readonly hasCancel: boolean }) {
  return (
    <SearchingSourceOverlay
      statusText={page.statusLine.value}
      progressText={page.statusProgressText.value}
      onCancel={hasCancel ? () => void page.requestClose() : null}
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
      onBack={() => void page.requestClose()}
    />
  );
}
