/*
 * Turns the loosely typed answer of a diagnosis into a report that can be shown as it is. Texts go
 * through one helper that chooses the language and fills gaps, and entries of `stages` that aren't
 * JSON objects are dropped.
 */
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { listOrEmpty, objectOrEmpty, textOr } from "../../shared/json/value_or_default.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import {
  type AirPlayDiagnosticsReport,
  type AirPlayProbeStageStatus,
  airPlayProbeStageStatuses,
} from "../models/airplay_diagnostics.ts";
import { memberOr } from "../models/read_failure.ts";

export function readDiagnosticsReport(answer: Readonly<Record<string, unknown>>): AirPlayDiagnosticsReport {
  return {
    summary: textOf(answer, "summary", pick("Diagnóstico completado.", "Diagnosis completed.")),
    nextStep: textOf(answer, "nextStep", ""),
    readyForMediaTrial: answer.readyForMediaTrial === true,
    stages: listOrEmpty(answer.stages)
      .filter(isJsonObject)
      .map((stage) => ({
        label: textOf(stage, "label", pick("Comprobación", "Check")),
        status: memberOr<AirPlayProbeStageStatus>(airPlayProbeStageStatuses, stage.status, "warning"),
        detail: textOf(stage, "detail", pick("Sin detalles.", "No details.")),
      })),
  };
}

/** The core writes Spanish and puts the English texts beside it. */
function textOf(told: JsonObject, name: string, otherwise: string): string {
  // Without a Spanish text `otherwise` takes its place, already in the user's language. The same
  // value then stands in for a missing English one, so the result is never undefined.
  const spanish = textOr(told[name], otherwise);
  return pick(spanish, textOr(objectOrEmpty(told.english)[name], spanish));
}
