import { CastFailure } from "../../cast/models/cast_failure.ts";
import type { CastMediaRequest } from "../../cast/models/cast_media_request.ts";
import { DefaultMediaSourceGate } from "../../content_engine/sources/media_source_gate.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import type { CastSourceGateway } from "./cast_parts.ts";
import { sourceUnavailableText } from "./cast_texts.ts";

type Probed = Omit<Parameters<DefaultMediaSourceGate["runPreflight"]>[0], "mediaMode" | "signal">;

interface SourceToCheck {
  readonly request: CastMediaRequest;
  /** As this device would read it; null when only the gateway can read it. */
  readonly probed: Probed | null;
  /** A source that can't be read here may still be readable for the gateway. */
  readonly isFailureFinal: boolean;
  readonly signal: AbortSignal;
}

/** Looks whether a source can be read before the receiver gets it. */
export class SourceCheck {
  readonly #gate = new DefaultMediaSourceGate(find("httpClient"));
  readonly #gateway: CastSourceGateway;

  constructor(gateway: CastSourceGateway) {
    this.#gateway = gateway;
  }

  /** Fails when it can't. */
  async check({ request, probed, isFailureFinal, signal }: SourceToCheck): Promise<void> {
    if (probed) {
      const { state, reason } = await this.#gate.runPreflight({ ...probed, mediaMode: true, signal });
      log(`CAST shared probe state=${state}`);
      if (state === "verified" || state === "cancelled") return;
      if (state === "failed" && isFailureFinal) {
        throw new CastFailure("loadFailed", reason ?? sourceUnavailableText(), { retryable: true });
      }
    }
    log("CAST second read by the gateway preflight");
    await this.#gateway.preflightRemoteSource(request);
  }
}
