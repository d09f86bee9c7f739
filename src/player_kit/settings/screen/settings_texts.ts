/*
 * Converts the sizes and times of the configuration to the whole-number texts of the settings
 * fields, and back. On the way back each text is parsed, brought into its range and multiplied to
 * bytes or milliseconds. The limits of some fields depend on others, so `maxCache` is settled
 * before the buffers it caps. The functions keep no state and return new objects rather than
 * changing the ones they get.
 */
import { defaultBuffering } from "../../sources/buffering.ts";
import type { TarvixGlobalConfiguration } from "../global_configuration.ts";

const mebibyte = 1_048_576;
/**
 * Counted in MiB, so the largest size a field can give is 1 TiB.
 */
const mostMebibytes = 1_048_576;
/**
 * The largest signed 32-bit integer, one byte short of 2048 MiB: typing 2048 stores 2,147,483,647
 * bytes, which shows as 2047 next time.
 */
const largestCache = 2 ** 31 - 1;
const largestTotal = 2 ** 50;
const minuteMs = 60_000;
/**
 * Minutes used when the retention text can't be read, such as an empty field.
 */
const usualRetention = 2;
const longestRetention = 1440;
const longestBuffer = 3600;

const cacheNames = ["maxCache", "maxTotalCache", "minFreeSpace", "initialBuffer", "lookAhead"] as const;
type CacheName = (typeof cacheNames)[number];
export type CacheTexts = Readonly<Record<CacheName, string>>;

/** What stands in the fields: sizes in MiB, the retention in minutes. */
export interface SettingsTexts {
  readonly torrent: CacheTexts & { readonly engineSwitchBuffer: string; readonly sessionRetention: string };
  readonly torrentDownloads: CacheTexts;
}

/** Whole numbers; what is beyond them is cut off. */
export function settingsTexts({ torrent, torrentDownloads }: TarvixGlobalConfiguration): SettingsTexts {
  // A stored 1,572,864 bytes shows as "1", and saving that text stores 1,048,576.
  const text = (value: number, unit: number) => String(Math.trunc(value / unit));
  const cacheTexts = (sizes: Readonly<Record<CacheName, number>>) =>
    Object.fromEntries(cacheNames.map((name) => [name, text(sizes[name], mebibyte)])) as Record<CacheName, string>;
  return {
    torrent: {
      ...cacheTexts(torrent),
      engineSwitchBuffer: text(torrent.engineSwitchBuffer, mebibyte),
      sessionRetention: text(torrent.sessionRetention, minuteMs),
    },
    torrentDownloads: cacheTexts(torrentDownloads),
  };
}

/** What is stored for the texts: what can't be read stays as it was, what is out of range comes into it. */
export function withSettingsTexts(
  configuration: TarvixGlobalConfiguration,
  texts: SettingsTexts,
): TarvixGlobalConfiguration {
  const { torrent, torrentDownloads, networkBuffering } = configuration;
  // Comes first because its `maxCache` caps the switch buffer: with 100 MiB there, a typed 150 is
  // stored as 100 MiB.
  const torrentSizes = cacheSizes(texts.torrent, torrent);
  const switchBuffer = bytesOf(texts.torrent.engineSwitchBuffer, torrent.engineSwitchBuffer);
  const retention = within(parseWhole(texts.torrent.sessionRetention, usualRetention), 0, longestRetention);
  return {
    ...configuration,
    torrent: {
      ...torrent,
      ...torrentSizes,
      engineSwitchBuffer: within(switchBuffer, 0, torrentSizes.maxCache),
      sessionRetention: retention * minuteMs,
      buffering: null,
    },
    torrentDownloads: { ...torrentDownloads, ...cacheSizes(texts.torrentDownloads, torrentDownloads) },
    networkBuffering: wholeSeconds(networkBuffering),
  };
}

function cacheSizes(texts: CacheTexts, present: Readonly<Record<CacheName, number>>): Record<CacheName, number> {
  const read = (name: CacheName) => bytesOf(texts[name], present[name]);
  // Settled first, since it is the floor for `maxTotalCache` and the ceiling for `initialBuffer`
  // and `lookAhead`. A typed 0 for either of those buffers stores 1 byte, which shows as 0 again.
  const maxCache = within(read("maxCache"), mebibyte, largestCache);
  return {
    maxCache,
    maxTotalCache: within(read("maxTotalCache"), maxCache, largestTotal),
    minFreeSpace: read("minFreeSpace"),
    initialBuffer: within(read("initialBuffer"), 1, maxCache),
    lookAhead: within(read("lookAhead"), 1, maxCache),
  };
}

/** The buffers have no fields of their own, but are brought into their ranges too. */
function wholeSeconds(buffering: TarvixGlobalConfiguration["networkBuffering"]): typeof buffering {
  const seconds = (ms: number, smallest: number, largest: number) =>
    within(Math.round(ms / 1000), smallest, largest) * 1000;
  const minBufferMs = seconds(buffering.minBufferMs, 0, longestBuffer);
  // In seconds, as the bounds of `seconds` are. With a minimum of 15,000 ms, a maximum of 10,000
  // is raised to 15,000 and a playback buffer of 20,000 is lowered to it.
  const least = minBufferMs / 1000;
  return {
    minBufferMs,
    maxBufferMs: seconds(buffering.maxBufferMs, least, longestBuffer),
    bufferForPlaybackMs: seconds(buffering.bufferForPlaybackMs, 0, least),
    bufferForPlaybackAfterRebufferMs: seconds(buffering.bufferForPlaybackAfterRebufferMs, 0, least),
    maxBufferBytes: defaultBuffering.maxBufferBytes,
  };
}

function bytesOf(text: string, present: number): number {
  return within(parseWhole(text, Math.trunc(present / mebibyte)), 0, mostMebibytes) * mebibyte;
}

/** The decimal sign may be a comma; halves go up. */
function parseWhole(text: string, missing: number): number {
  const decimal = text.trim().replaceAll(",", ".");
  // `Number("")` is 0, so an emptied field needs this check to count as unreadable.
  const value = decimal === "" ? Number.NaN : Number(decimal);
  return Number.isFinite(value) ? Math.sign(value) * Math.round(Math.abs(value)) : missing;
}

function within(value: number, smallest: number, largest: number): number {
  return Math.min(largest, Math.max(smallest, value));
}
