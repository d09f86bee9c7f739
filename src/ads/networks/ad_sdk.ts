import type { AdCreative } from "../../shared/channels/ads.ts";
import { PlatformError } from "../../shared/host_protocol/index.ts";

export interface SdkRefusal {
  readonly code: string;
  readonly message: string;
}

export interface PresentationListener {
  onShown(): void;
  onFailed(refusal: SdkRefusal): void;
  onClosed(): void;
}

/** What the units need of their networks. */
export interface AdSdk {
  /** False when the network doesn't know the application. */
  initialise(appId: string): Promise<boolean>;
  load(unitId: string): Promise<AdCreative>;
  /** Covers the application. Every presentation ends in `onClosed` or `onFailed`. */
  present(creative: AdCreative, listener: PresentationListener): void;
}

export function refusalOf(error: unknown): SdkRefusal {
  if (error instanceof PlatformError) return { code: error.code, message: error.message };
  return { code: "unknown", message: error instanceof Error ? error.message : String(error) };
}
