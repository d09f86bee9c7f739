import { castFailure } from "../../cast/models/read_failure.ts";
import { channelNames, MissingMethodError, platform } from "../../platform/index.ts";
import { percentDecoded } from "../../shared/web_address.ts";

/**
 * What the core can read instead of an address: the document that a "content://" name stands for is kept open for it,
 * and the lease added to the list. Everything else stays as it is.
 */
export async function leaseLocalFile(address: string, leases: string[]): Promise<string> {
  if (!/^content:\/\//i.test(address)) return address;
  const answer = await platform().channel(channelNames.cast).invoke("openLocalFileLease", { uri: address });
  if (answer.ok && answer.leaseId && answer.fd >= 0) {
    leases.push(answer.leaseId);
    return `fd://${answer.fd}/${leaseFileName(address)}`;
  }
  const message = (!answer.ok && answer.message) || "Android could not grant read access to the local file.";
  throw castFailure("gatewayFailed", message);
}

/** One that can't be closed keeps none of the others open. */
export async function closeLeases(leases: readonly string[]): Promise<void> {
  const { invoke } = platform().channel(channelNames.cast);
  for (const leaseId of leases) {
    try {
      await invoke("closeLocalFileLease", { leaseId });
    } catch (error) {
      if (error instanceof MissingMethodError) return;
    }
  }
}

function leaseFileName(address: string): string {
  const path = URL.parse(address)?.pathname ?? "";
  return encodeURIComponent(percentDecoded(path).split(/[\\/]/).at(-1) || "media");
}
