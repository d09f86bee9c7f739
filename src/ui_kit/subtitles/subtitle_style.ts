/** `color` is ARGB. */
export type SubtitleStyle = { size: number; color: number };

export const standardStyle: SubtitleStyle = { size: 24, color: 0xffffffff };
