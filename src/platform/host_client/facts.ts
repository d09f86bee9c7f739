import { channelNames } from "../../shared/channel_names.ts";
import type { ChannelPeer } from "../../shared/host_protocol/index.ts";
import type { Device, Licence, PackageInformation } from "../device.ts";
import type { Directories } from "../files.ts";

export interface Facts {
  readonly directories: Directories;
  readonly device: Device;
  readonly package: PackageInformation;
}

/** What stays the same while the application runs, read once at its start. */
export async function readFacts(peer: ChannelPeer): Promise<Facts> {
  const facts = (await peer.call(channelNames.application, "facts")) as Omit<Facts, "package"> & {
    package: Omit<PackageInformation, "licences">;
  };
  const licences: PackageInformation["licences"] = async () =>
    (await peer.call(channelNames.application, "licences")) as readonly Licence[];
  return { directories: facts.directories, device: facts.device, package: { ...facts.package, licences } };
}
