/*
 * Shows one line of progress for a cast or download in preparation: a headline for the phase,
 * details, an optional counter and an optional cancel button. It keeps no state; whoever renders
 * it supplies the status.
 */
import { CloseIcon, PillButton, ProgressLine, ProgressRing, pick } from "../../ui_kit/index.ts";
import type { CastPreparationPhase, CastPreparationStatus } from "../session/cast_statuses.ts";

/**
 * The `Record` type demands a pair for each phase, so a new phase doesn't compile without its
 * texts. Spanish comes first, as the pair is spread into `pick`.
 */
const headlines: Readonly<Record<CastPreparationPhase, readonly [es: string, en: string]>> = {
  searchingSources: ["Buscando fuentes compatibles", "Searching for compatible sources"],
  checkingSource: ["Comprobando fuente", "Checking source"],
  preparingMedia: ["Preparando el video", "Preparing video"],
  preparingTracks: ["Revisando audio y subtítulos", "Reviewing audio and subtitles"],
  sendingToReceiver: ["Enviando al receptor", "Sending to receiver"],
  retryingConnection: ["Reintentando la conexión", "Retrying connection"],
  tryingNextSource: ["Probando la siguiente fuente", "Trying the next source"],
  receiverBuffering: ["El receptor está cargando el video", "The receiver is loading the video"],
  resolvingDownloadSource: ["Obteniendo el enlace de descarga", "Getting the download link"],
  analyzingDownloadSource: ["Analizando video, audio y subtítulos", "Analyzing video, audio, and subtitles"],
  preparingDownloadOptions: ["Preparando opciones de descarga", "Preparing download options"],
};

interface CastPreparationOverlayProps {
  readonly status: CastPreparationStatus;
  /**
   * Left out when the work can't be cancelled from here.
   */
  readonly onCancel?: () => void;
}

export function CastPreparationOverlay({ status, onCancel }: CastPreparationOverlayProps) {
  const { phase, title, detail, counter } = status;
  // Empty parts are dropped before joining, so a title without a detail stands without a stray
  // separator; with neither, the line isn't rendered.
  const details = [detail, title].filter(Boolean).join(" · ");
  // Once the receiver is buffering, the cancel button goes, even if `onCancel` was given.
  return (
    <div class="cast-status">
      <ProgressLine />
      <span class="cast-status__mark" aria-hidden="true">
        <ProgressRing size={20} />
      </span>
      <span class="cast-status__text">
        <span class="cast-status__headline" role="status">
          {pick(...headlines[phase])}
        </span>
        {details && <span class="cast-status__detail">{details}</span>}
      </span>
      {counter && <span class="cast-status__counter">{counter}</span>}
      {onCancel && phase !== "receiverBuffering" && (
        <PillButton look="plain" icon={CloseIcon} name={pick("Cancelar", "Cancel")} onTap={onCancel} />
      )}
    </div>
  );
}
