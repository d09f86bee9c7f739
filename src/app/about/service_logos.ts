/*
 * Defines three service logos as named icons, each made of stroked paths whose keys tell them
 * apart.
 */
import { drawIcon } from "../../ui_kit/index.ts";

/** Drawn in the strokes of the other icons. */
export const FacebookLogo = drawIcon("facebook-logo", [
  ["path", { d: "M17 3h-2.5A4.5 4.5 0 0 0 10 7.5V21", key: "stem" }],
  ["path", { d: "M6.5 12.5H16", key: "bar" }],
]);

export const TiktokLogo = drawIcon("tiktok-logo", [
  ["path", { d: "M14 3v12.5a4.5 4.5 0 1 1-4.5-4.5", key: "note" }],
  ["path", { d: "M14 3c.3 3.2 2.3 5.2 5.5 5.5", key: "flag" }],
]);

/**
 * Each eye is a line only 0.01 long, so what shows is its stroke; that path therefore sets its own
 * width of 2.8.
 */
export const DiscordLogo = drawIcon("discord-logo", [
  [
    "path",
    {
      d: "M8.5 5.5C6.7 5.8 5.3 6.4 5.3 6.4 3.3 9.5 2.5 13 2.8 16.6c1.4 1.1 2.9 1.7 4.5 2l1.1-2c2.3.7 4.9.7 7.2 0l1.1 2c1.6-.3 3.1-.9 4.5-2 .3-3.6-.5-7.1-2.5-10.2 0 0-1.4-.6-3.2-.9l-.7 1.3a14 14 0 0 0-5.6 0Z",
      key: "face",
    },
  ],
  ["path", { d: "M9 12.3v.01M15 12.3v.01", key: "eyes", "stroke-width": 2.8 }],
]);
