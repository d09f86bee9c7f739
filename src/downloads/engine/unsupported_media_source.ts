/*
 * Makes the error for a source that can't be downloaded, its text in Spanish or English as `pick`
 * chooses.
 */
import { type DownloadFaultCode, downloadFaults } from "../../shared/downloads/download_faults.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";

/** This source can't be downloaded; the message tells the user why. */
export class UnsupportedMediaSourceException extends ExplainedError {
  constructor(spanish: string, english: string) {
    super(pick(spanish, english));
    this.name = "UnsupportedMediaSourceException";
  }

  static for(code: DownloadFaultCode): UnsupportedMediaSourceException {
    // The pairs hold the Spanish text first, as the constructor takes them.
    const [spanish, english] = downloadFaults[code];
    return new UnsupportedMediaSourceException(spanish, english);
  }
}
