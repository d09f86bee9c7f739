export type { HostLink } from "./host_link.ts";
export { createHostServices } from "./host_services.ts";
export type { LocalChannels } from "./local_channels.ts";
