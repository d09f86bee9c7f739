import { errorText } from "../../../src/shared/log.ts";
import { isRefusedStatus } from "../../../src/shared/refused_status.ts";
import { MediaFault } from "../../media/index.ts";

type GatewayFailureCode =
  /** The receiver knows none of the codecs that could be passed on as they are. */
  | "localTranscodeRequired"
  | "originAuthorizationFailed"
  | "originFailed"
  | "notMedia"
  | "unknownSession"
  | "badCommand";

/** Why the gateway can't do something, in words for the viewer. */
export class GatewayFailure extends Error {
  override readonly name = "GatewayFailure";
  readonly code: GatewayFailureCode;
  /** What the origin answered; null when it isn't about that. */
  readonly status: number | null;

  constructor(code: GatewayFailureCode, message: string, status: number | null = null) {
    super(message);
    this.code = code;
    this.status = status;
  }
}

export function refusedByOrigin(status: number): GatewayFailure {
  return new GatewayFailure(
    isRefusedStatus(status) ? "originAuthorizationFailed" : "originFailed",
    `The source answered with status ${status}.`,
    status,
  );
}

const texts: Readonly<Record<string, string>> = {
  unreachable: "The source can't be reached.",
  timeout: "The source did not answer in time.",
  certificate: "The source has no valid certificate.",
  too_many_redirects: "The source leads nowhere.",
};

export function gatewayFailureOf(error: unknown): GatewayFailure {
  if (error instanceof GatewayFailure) return error;
  if (!(error instanceof MediaFault)) return new GatewayFailure("originFailed", errorText(error));
  const status = /^http_(\d+)$/.exec(error.code)?.[1];
  if (status) return refusedByOrigin(Number(status));
  if (Object.hasOwn(texts, error.code)) return new GatewayFailure("originFailed", texts[error.code]!);
  return new GatewayFailure("notMedia", "The source is no film that could be read.");
}
