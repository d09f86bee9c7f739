/**
 * The type is derived from this array, so both change together.
 */
export const castProtocols = ["googleCast", "airPlay", "dlna"] as const;
export type CastProtocol = (typeof castProtocols)[number];
