/*
 * Decides what address a receiver is handed: the source itself, a local file's address or that of
 * a gateway session. Receivers that need the AirPlay 2 transport take a path of their own, where
 * the gateway is optional; for others it is used exactly when `requiresGateway` says so. The
 * result pairs the request to load with the session that was opened for it, or null.
 */
import { fileAddress } from "../../shared/file_address.ts";
import { errorText, log } from "../../shared/log.ts";
import { type CastDevice, requiresAirPlay2Transport, undeclaredCapabilities } from "../models/cast_device.ts";
import type { CastGatewaySession } from "../models/cast_gateway_session.ts";
import { type CastMediaRequest, copyCastRequest, requiresGateway } from "../models/cast_media_request.ts";
import type { CastSenderGateway } from "../models/cast_services.ts";
import { castFailure } from "../models/read_failure.ts";

interface ChosenMedia {
  readonly request: CastMediaRequest;
  /** The caller releases it. */
  readonly session: CastGatewaySession | null;
}

/** What the receiver is given, and the gateway session behind it. */
export async function chooseMedia(
  request: CastMediaRequest,
  receiver: CastDevice | null,
  gateway: CastSenderGateway,
): Promise<ChosenMedia> {
  // Comes before the gateway check, which would send each local file through the gateway, though
  // this device can read it directly.
  if (receiver?.protocol === "airPlay" && requiresAirPlay2Transport(receiver)) {
    return chooseForProducer(request, receiver, gateway);
  }
  if (!requiresGateway(request)) return { request, session: null };
  // A session is opened for a particular receiver. Without one, only requests that need no gateway
  // get through.
  if (!receiver) {
    throw castFailure("gatewayFailed", "This media requires the LAN gateway, but it is unavailable.");
  }
  return throughGateway(request, receiver, gateway);
}

/** This device itself reads the source, to make the video that such a receiver takes. */
async function chooseForProducer(
  request: CastMediaRequest,
  receiver: CastDevice,
  gateway: CastSenderGateway,
): Promise<ChosenMedia> {
  if (request.kind === "localFile" && request.localPath !== null) {
    return { request: copyCastRequest(request, { url: localAddress(request.localPath.trim()) }), session: null };
  }
  // A torrent, or a local file without a path, also leaves here unchanged.
  if (request.kind !== "remote" || !requiresGateway(request)) return { request, session: null };
  try {
    // The `await` keeps a rejection inside this `try`; returning the bare promise would skip the
    // fallback.
    return await throughGateway(request, localSender(receiver), gateway);
  } catch (error) {
    log(`Sender-side gateway unavailable, using the source: ${errorText(error)}`, { name: "lumora_cast" });
    // The untouched request still has its own url and headers, so the source can be tried
    // directly.
    return { request, session: null };
  }
}

function localAddress(path: string): string {
  if (/^[a-z][a-z0-9+.-]+:/i.test(path)) return path;
  return fileAddress(path);
}

/** Has the gateway serve this device. */
function localSender({ protocol }: CastDevice): CastDevice {
  return {
    id: "local-sender",
    name: "local-sender",
    address: null,
    port: null,
    protocol,
    model: null,
    description: null,
    capabilities: undeclaredCapabilities,
    extra: {},
  };
}

async function throughGateway(
  request: CastMediaRequest,
  receiver: CastDevice,
  gateway: CastSenderGateway,
): Promise<ChosenMedia> {
  const session = await gateway.openGatewaySession(request, receiver);
  // The gateway got the original request with its headers; the receiver reads from the session's
  // url and is given none of them. Formats that the session leaves null keep the request's values.
  const changes = {
    url: session.url,
    mimeType: session.gatewayMimeType ?? request.mimeType,
    subtitles: session.subtitles,
    headers: {},
    hlsSegmentFormat: session.hlsSegmentFormat ?? request.hlsSegmentFormat,
    hlsVideoSegmentFormat: session.hlsVideoSegmentFormat ?? request.hlsVideoSegmentFormat,
  };
  return { request: copyCastRequest(request, changes), session };
}
