/*
 * Builds the error for a download that exists already, with a message in Spanish or English chosen
 * by the state of the existing record. The record goes along in `existing`, so that whoever
 * catches the error can reach it.
 */
import { ExplainedError, pick } from "../../../ui_kit/index.ts";
import { downloadStatusText, type MediaDownloadRecord } from "./media_download_record.ts";

/** The download is there already; the message says where to find it. */
export class MediaAlreadyDownloadedNotice extends ExplainedError {
  readonly existing: MediaDownloadRecord;

  constructor(existing: MediaDownloadRecord) {
    // The text is made once, here, so it tells the state at the time of the throw.
    super(textFor(existing));
    this.name = "MediaAlreadyDownloadedNotice";
    this.existing = existing;
  }
}

function textFor(existing: MediaDownloadRecord): string {
  const status = downloadStatusText(existing);
  switch (existing.state) {
    case "completed":
      return pick(
        "Este video ya está descargado. Puedes abrirlo desde Media.",
        "This video has already been downloaded. You can open it from Media.",
      );
    case "paused":
      return pick(
        "Este video ya existe en Descargas web y está pausado. Puedes reanudarlo desde Media.",
        "This video already exists in Web downloads and is paused. You can resume it from Media.",
      );
    case "failed":
      return pick(
        "Este video ya existe en Descargas web y falló. Usa Reintentar en Media.",
        "This video already exists in Web downloads and failed. Use Retry in Media.",
      );
    // Queued, analyzing, downloading, muxing and cancelled end here and quote the status line.
    default:
      return pick(
        `Este video ya existe en Descargas web (${status}).`,
        `This video already exists in Web downloads (${status}).`,
      );
  }
}
