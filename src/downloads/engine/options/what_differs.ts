/*
 * Builds the short text that sets a track apart from others with the same label, such as "AAC · 2
 * canales". Facts are compared as the text a user would read, so two codec strings with one name
 * do not count as a difference.
 */
import { pick } from "../../../ui_kit/index.ts";
import { rateText } from "../analysis/bit_rates.ts";
import type { MediaTrack } from "../analysis/media_analysis.ts";

/**
 * The first match wins, so the HE-AAC form has to stand before the general mp4a one, which would
 * match it too.
 */
const codecNames: readonly (readonly [codec: RegExp, name: string])[] = [
  [/^mp4a\.40\.(5|29)$/, "HE-AAC"],
  [/^mp4a/, "AAC"],
  [/^ac-3/, "AC-3"],
  [/^ec-3/, "E-AC-3"],
  [/^opus/, "Opus"],
  [/^wvtt/, "WebVTT"],
  [/^stpp/, "TTML"],
];

/** What tells a track from the others of its name; null when it is the only one, or nothing does. */
export function whatDiffers(track: MediaTrack, all: readonly MediaTrack[]): string | null {
  const others = all.filter(({ id, label }) => id !== track.id && label === track.label);
  // A fact is named when at least one namesake differs in it: with rates of 64,000 and 1,280,000
  // and nothing else, just the rate is shown.
  const facts = [forcedText, codecText, channelsText, ({ bandwidth }: MediaTrack) => rateText(bandwidth)]
    .filter((factOf) => others.some((other) => factOf(other) !== factOf(track)))
    .map((factOf) => factOf(track));
  return facts.filter(Boolean).join(" · ") || null;
}

function forcedText({ isForced }: MediaTrack): string {
  return isForced ? pick("Forzados", "Forced") : "";
}

function codecText({ codecs }: MediaTrack): string {
  const codec = codecs?.trim().toLowerCase() ?? "";
  // A codec that is not in the table is shown by its own string, in lower case.
  return codecNames.find(([form]) => form.test(codec))?.[1] ?? codec;
}

function channelsText({ channels }: MediaTrack): string {
  return channels === null
    ? ""
    : `${channels} ${channels === 1 ? pick("canal", "channel") : pick("canales", "channels")}`;
}
