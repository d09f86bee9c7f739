/*
 * An error with a code that callers can tell apart, which also serves as its message by default.
 */
import type { MediaFaultCode } from "../../src/shared/media_service/media_fault_code.ts";

export type { MediaFaultCode };

export class MediaFault extends Error {
  readonly code: MediaFaultCode;

  constructor(code: MediaFaultCode, message: string = code) {
    super(message);
    this.name = "MediaFault";
    this.code = code;
  }
}
