/*
 * Describes the outcome of trying out an AirPlay receiver: a probe takes a device and resolves to
 * a report, whose stages each carry a status from one fixed list.
 */
import type { CastDevice } from "./cast_device.ts";

/**
 * The type below is derived from this array, so a status added here widens the type too.
 */
export const airPlayProbeStageStatuses = ["passed", "warning", "blocked", "failed", "pending", "skipped"] as const;
export type AirPlayProbeStageStatus = (typeof airPlayProbeStageStatuses)[number];

export interface AirPlayProbeStage {
  readonly label: string;
  readonly status: AirPlayProbeStageStatus;
  readonly detail: string;
}

/** What a receiver can do, as far as it was tried. */
export interface AirPlayDiagnosticsReport {
  readonly summary: string;
  readonly nextStep: string;
  readonly readyForMediaTrial: boolean;
  readonly stages: readonly AirPlayProbeStage[];
}

export interface AirPlayProbe {
  probeCompatibility(device: CastDevice): Promise<AirPlayDiagnosticsReport>;
}
