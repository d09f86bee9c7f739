/*
 * Shows a dialog about one AirPlay receiver and lets the viewer test its compatibility. Before any
 * test, the view shows only what the device object already carries. A tap runs the controller's
 * diagnostics, and the outcome lands in local state as a report or an error. A report is drawn as
 * a summary with a row for each stage, where the stage's status picks the icon and styles the row.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import {
  AirPlayIcon,
  CheckCircleIcon,
  ChecklistIcon,
  ErrorIcon,
  ExcludedIcon,
  LockIcon,
  PillButton,
  ProgressLine,
  pick,
  QueuedIcon,
  showDialog,
  WarningIcon,
} from "../../ui_kit/index.ts";
import type { AirPlayDiagnosticsReport, AirPlayProbeStage } from "../models/airplay_diagnostics.ts";
import type { CastDevice } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import {
  aboutProbeText,
  mirroringText,
  notReadyText,
  probeFailedText,
  probeRunningText,
  reachableText,
} from "./airplay_diagnostics_texts.ts";
import "./airplay_diagnostics_dialog.css";

interface DiagnosticsProps {
  readonly controller: UniversalCastController;
  readonly device: CastDevice;
}

/** Tells what is known of a receiver that nothing can be sent to yet, and tries what it can do. */
export function showAirPlayDiagnostics(controller: UniversalCastController, device: CastDevice): void {
  showDialog({
    icon: AirPlayIcon,
    title: device.name,
    maxWidth: 568,
    content: (dialog) => (
      <AirPlayDiagnosticsView controller={controller} device={device} close={() => dialog.close()} />
    ),
  });
}

function AirPlayDiagnosticsView({ controller, device, close }: DiagnosticsProps & { readonly close: () => void }) {
  const [report, setReport] = useState<AirPlayDiagnosticsReport | null>(null);
  const [error, setError] = useState<unknown>(null);
  const [isRunning, setRunning] = useState(false);
  const isThere = useRef(true);
  // The cleanup marks the view as gone, since a running test is not cancelled by unmounting and
  // would otherwise still write to the view's state.
  useEffect(() => () => void (isThere.current = false), []);

  // Only the error is cleared at the start. An earlier report stays visible during a repeat, and
  // if the repeat fails, the new error stands above the old report.
  const run = async () => {
    setRunning(true);
    setError(null);
    try {
      const next = await controller.runAirPlayDiagnostics(device);
      if (isThere.current) setReport(next);
    } catch (failure) {
      if (isThere.current) setError(failure);
    }
    // Reached after success and failure alike, because the catch ends the failure here. Without it
    // the Close button would stay disabled.
    if (isThere.current) setRunning(false);
  };

  // Entries of extra are tested strictly: a missing reachable reads as no answer, and featuresHex
  // is left out unless it is a string.
  const { description, extra } = device;
  return (
    <div class="airplay-diagnostics">
      <p>{description || pick("AirPlay detectado.", "AirPlay detected.")}</p>
      <p>{reachableText(extra.reachable === true)}</p>
      {typeof extra.featuresHex === "string" && <p>{`${pick("Capacidades", "Capabilities")}: ${extra.featuresHex}`}</p>}
      {extra.requiredTransport === "airplayMirroring" && <p>{mirroringText()}</p>}
      {isRunning && (
        <>
          <ProgressLine />
          <p>{probeRunningText()}</p>
        </>
      )}
      {error !== null && (
        <p class="airplay-diagnostics__error">{error instanceof CastFailure ? error.message : probeFailedText()}</p>
      )}
      {report && <ReportView report={report} />}
      {!report && !isRunning && <p>{aboutProbeText()}</p>}
      <div class="airplay-diagnostics__actions">
        <PillButton look="plain" label={pick("Cerrar", "Close")} disabled={isRunning} onTap={close} />
        <PillButton
          look="filled"
          icon={ChecklistIcon}
          busy={isRunning}
          label={report ? pick("Repetir", "Repeat") : pick("Probar compatibilidad", "Test compatibility")}
          onTap={() => void run()}
        />
      </div>
    </div>
  );
}

/**
 * Keyed by stage status. A status without an entry here would give StageRow an undefined component
 * to render.
 */
const stageIcons = {
  passed: CheckCircleIcon,
  warning: WarningIcon,
  blocked: LockIcon,
  failed: ErrorIcon,
  pending: QueuedIcon,
  skipped: ExcludedIcon,
};

/**
 * A new run replaces the whole report, so the stages can be keyed by their index.
 */
function ReportView({ report }: { readonly report: AirPlayDiagnosticsReport }) {
  return (
    <>
      <h3 class="airplay-diagnostics__summary">{report.summary}</h3>
      <ul class="airplay-diagnostics__stages">
        {report.stages.map((stage, index) => (
          <StageRow key={index} stage={stage} />
        ))}
      </ul>
      {report.nextStep && <p>{report.nextStep}</p>}
      {!report.readyForMediaTrial && <p>{notReadyText()}</p>}
    </>
  );
}

function StageRow({ stage: { label, status, detail } }: { readonly stage: AirPlayProbeStage }) {
  // The capital letter matters: JSX takes a lowercase name for an HTML element.
  const IconView = stageIcons[status];
  return (
    <li class="airplay-diagnostics__stage" data-status={status}>
      <IconView size={20} aria-hidden="true" />
      <span>
        <strong>{label}</strong>
        <span>{detail}</span>
      </span>
    </li>
  );
}
