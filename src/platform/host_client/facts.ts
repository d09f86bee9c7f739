/*
 * Fetches the facts about the application in one call to the host, and adds the licences as a
 * function.
 */
import { channelNames } from "../../shared/channel_names.ts";
import type { PagePeer } from "../../shared/channels/index.ts";
import type { Device, PackageInformation } from "../device.ts";
import type { Directories } from "../files.ts";

export interface Facts {
  readonly directories: Directories;
  readonly device: Device;
  readonly package: PackageInformation;
  readonly isFirstPage: boolean;
}

/** What stays the same while the application runs, read once at its start. */
export async function readFacts(peer: PagePeer): Promise<Facts> {
  const facts = await peer.call(channelNames.application, "facts");
  const licences = () => peer.call(channelNames.application, "licences");
  // The licence texts are left out of the start: each call of `licences` asks the host anew.
  return { ...facts, package: { ...facts.package, licences } };
}
