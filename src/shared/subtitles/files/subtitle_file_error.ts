/**
 * Gives a refused subtitle file an error with a sentence to read and a `fault` to branch on; the
 * keys of this table are the whole set of faults, so one added here is at once accepted by the
 * constructor.
 */
const messages = {
  empty: "The selected file is empty.",
  fileTooLarge: "The selected file exceeds 32 MB.",
  downloadTooLarge: "The downloaded file exceeds 32 MB.",
  subtitleTooLarge: "The subtitle exceeds 10 MB.",
  unsupported: "Unsupported subtitle file type.",
  tooManyFiles: "The ZIP contains too many files.",
  invalidEntry: "The ZIP contains an invalid entry.",
  expandsTooFar: "The ZIP expands beyond the safe limit.",
  unreadableZip: "The ZIP can't be read.",
  nothingInZip: "No supported subtitle files were found in the ZIP.",
} as const;

export type SubtitleFileFault = keyof typeof messages;

/** Why a file gives no subtitle. */
export class SubtitleFileError extends Error {
  readonly fault: SubtitleFileFault;

  constructor(fault: SubtitleFileFault) {
    super(messages[fault]);
    this.name = "SubtitleFileError";
    this.fault = fault;
  }
}
