import { join } from "node:path";
import { networkAddresses } from "../../../web/own_addresses.ts";
import { jobClient } from "../../testing/job_client.ts";
import { createCastGateway } from "../index.ts";

/** Of this machine in its network. */
export const lanAddress = networkAddresses()[0]!;

/** The gateway and a page that uses it. Files of one folder may be cast; document 7 is "film.mp4" there. */
export function startGateway(folder = "/nowhere") {
  const gateway = createCastGateway({
    holdStream: () => () => {},
    resolvePath: async (path) => {
      if (!path.startsWith(folder)) throw new Error("forbidden");
      return path;
    },
    pathOfHandle: (handle) => (handle === 7 ? join(folder, "film.mp4") : null),
    log: () => {},
  });
  const page = jobClient(gateway.handlers);
  let requestId = 0n;
  return {
    page,
    /** What the gateway answers, or {failed, message}. */
    async command(name: string, args: object) {
      const message = { requestId: ++requestId, command: name, argsJson: JSON.stringify(args) };
      const answer = await page.ask("CastGatewayCommand", message, "CastGatewayResponse");
      return answer.ok ? JSON.parse(answer.payloadJson) : { failed: answer.errorCode, message: answer.message };
    },
    [Symbol.asyncDispose]: () => gateway.close(),
  };
}

export function exposedFile(source: string, further: object = {}) {
  return { source, sourceKind: "localFile", receiverAddress: lanAddress, mimeType: "video/mp4", ...further };
}

export function exposedAddress(source: string, further: object = {}) {
  return { source, sourceKind: "remote", receiverAddress: lanAddress, headers: {}, ...further };
}
