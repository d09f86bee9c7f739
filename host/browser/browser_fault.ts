/*
 * Builds a PlatformError whose code must be one of the BrowserFault codes.
 */
import type { BrowserFault } from "../../src/shared/browser_service.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";

export function browserFault(code: BrowserFault, message: string): PlatformError {
  return new PlatformError(code, message);
}
