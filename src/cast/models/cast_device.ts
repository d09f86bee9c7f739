import type { CastProtocol } from "../../shared/cast_protocols.ts";

export type { CastProtocol };

export interface CastDeviceCapabilities {
  readonly mimeTypes: ReadonlySet<string>;
  /** As a DLNA renderer lists what it takes. */
  readonly protocolInfo: ReadonlySet<string>;
  readonly canSeek: boolean;
  readonly canSetVolume: boolean;
}

/** A receiver. */
export interface CastDevice {
  /** Within its protocol. */
  readonly id: string;
  readonly name: string;
  readonly address: string | null;
  readonly port: number | null;
  readonly protocol: CastProtocol;
  readonly model: string | null;
  readonly description: string | null;
  readonly capabilities: CastDeviceCapabilities;
  readonly extra: Readonly<Record<string, unknown>>;
}

/** Of receivers whose protocol declares nothing. */
export const undeclaredCapabilities: CastDeviceCapabilities = {
  mimeTypes: new Set(),
  protocolInfo: new Set(),
  canSeek: true,
  canSetVolume: true,
};

/** The same for the same receiver, whatever its name. */
export function deviceKey({ protocol, id }: CastDevice): string {
  return `${protocol}:${id}`;
}

export function requiresAirPlay2Transport(device: CastDevice | null): boolean {
  return device?.extra.requiredTransport === "mediaCodecAirPlay2";
}

/** Names that receivers use for the same type. */
const sameTypes = [
  ["application/vnd.apple.mpegurl", "application/x-mpegurl", "application/mpegurl"],
  ["video/x-matroska", "video/matroska", "video/x-mkv", "video/mkv"],
  ["video/mp2t", "video/vnd.dlna.mpeg-tts", "video/mpegts", "video/x-mpegts"],
  ["video/mp4", "video/x-m4v"],
];

/** What declares nothing takes everything; "*" stands for any type, or any kind of one. */
export function supportsMimeType({ mimeTypes, protocolInfo }: CastDeviceCapabilities, mimeType: string): boolean {
  if (mimeTypes.size === 0 && protocolInfo.size === 0) return true;
  const wanted = mimeType.toLowerCase();
  const names = sameTypes.find((types) => types.includes(wanted)) ?? [wanted];
  const accepted = [...names, "*", "*/*", `${wanted.split("/")[0]}/*`];
  return (
    [...mimeTypes].some((type) => accepted.includes(type.toLowerCase())) ||
    [...protocolInfo].some((entry) => names.some((name) => entry.toLowerCase().includes(name)))
  );
}
