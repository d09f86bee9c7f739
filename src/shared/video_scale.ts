/**
 * One list yields both the runtime values and their type.
 */
export const videoScales = ["fit", "cover", "fill"] as const;
export type VideoScale = (typeof videoScales)[number];
