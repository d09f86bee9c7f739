export type { HostLink } from "./host_link.ts";
export { createHostServices, type HostServices } from "./host_services.ts";
export type { HttpTransport } from "./http_client.ts";
export type { LocalChannel, LocalChannels, LocalEvents } from "./local_channels.ts";
