/*
 * Shows why a source could not be analyzed, in a dialog whose yes button only reports the wish to
 * retry; the caller has to start the new attempt.
 */
import { askYesOrNo, pick, RefreshIcon } from "../../../ui_kit/index.ts";
import { WarningBanner } from "./warning_banner.tsx";

/** Answers whether the user wants to try again. */
export function showAnalysisFailure(reason: string): Promise<boolean> {
  return askYesOrNo({
    title: () => pick("No se pudo analizar la fuente", "Could not analyze the source"),
    content: () => <WarningBanner text={reason} />,
    yes: () => pick("Reintentar", "Try again"),
    yesIcon: RefreshIcon,
    expectsYes: true,
  });
}
