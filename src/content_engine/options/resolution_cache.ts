import type { InfoMedia } from "./info_media.ts";
import { needsUrlResolution } from "./option_facts.ts";

const maxEntries = 64;
const lifetimeMs = 45_000;
const shortLifetimeMs = 15_000;

interface Kept {
  readonly option: InfoMedia;
  readonly until: number;
}

const kept = new Map<string, Kept>();
/** Addresses that have failed, or that newer ones have replaced. */
const outdated = new Set<string>();

function keyOf({ provId, urlOpt }: InfoMedia): string {
  return JSON.stringify([provId, urlOpt.trim()]);
}

/** Options that were resolved a moment ago, for the whole application. */
export const resolutionCache = {
  find(option: InfoMedia, isCast: boolean): InfoMedia | null {
    const entry = kept.get(keyOf(option));
    if (!entry || entry.until <= Date.now() || (isCast && entry.option.isCast === false)) return null;
    return entry.option;
  },

  keep(option: InfoMedia): void {
    kept.delete(keyOf(option));
    kept.set(keyOf(option), {
      option,
      until: Date.now() + (option.isCaducable ? shortLifetimeMs : lifetimeMs),
    });
    if (kept.size > maxEntries) kept.delete(kept.keys().next().value!);
  },

  /** Also what another provider's link led to, when it is the same address. */
  forget(option: InfoMedia | null): void {
    if (!option) return;
    this.noteOutdated(option.url);
    for (const [key, entry] of kept) {
      if (key === keyOf(option) || (option.url && entry.option.url === option.url)) kept.delete(key);
    }
  },

  noteOutdated(url: string | null): void {
    if (!url) return;
    outdated.add(url);
    if (outdated.size > maxEntries) outdated.delete(outdated.values().next().value!);
  },

  /** The site may know a newer address than the one that the option came with. */
  isOutdated(option: InfoMedia): boolean {
    return needsUrlResolution(option) && outdated.has(option.url!);
  },
};

export function forgetResolvedInfoMedia(option: InfoMedia | null): void {
  resolutionCache.forget(option);
}
