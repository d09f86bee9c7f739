import { networkInterfaces } from "node:os";

/** The IPv4 addresses under which others in the network reach this machine. */
export function networkAddresses(): string[] {
  return addresses(false);
}

/** The ones that only this machine knows, and then those. */
export function allOwnAddresses(): string[] {
  return [...addresses(true), ...addresses(false)];
}

function addresses(internal: boolean): string[] {
  return Object.values(networkInterfaces())
    .flatMap((entries) => entries ?? [])
    .filter((entry) => entry.family === "IPv4" && entry.internal === internal)
    .map(({ address }) => address);
}
