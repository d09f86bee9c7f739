/*
 * Drives the channel of the native player from a page. connect opens the platform, adds the
 * channel and gathers what is reported; launch builds the map for a start, call sends a method
 * over the same channel, and takeReports empties the list. connect has to finish first, as
 * platform has no value until then.
 */
import type { PagePlatform } from "../../src/browser_platform/page_platform.ts";
import { addNativePlayerChannel } from "../../src/native_player/native_player_channel.ts";
import { setPlatform } from "../../src/platform/index.ts";
import { defaultBuffering } from "../../src/player_kit/sources/buffering.ts";
import { createDataSource } from "../../src/player_kit/sources/data_source.ts";
import { buildLaunchRequest, launchRequestToMap } from "../../src/player_screen/native/launch_request.ts";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { Caller } from "../../src/shared/channels/index.ts";
import type { NativePlayerCalls } from "../../src/shared/channels/native_player.ts";
import type { NativePlayerLaunch, NativePlayerReport } from "../../src/shared/native_player.ts";
import { openOwnPlatform } from "./own_platform.ts";

const reports: NativePlayerReport[] = [];
let platform: PagePlatform;

/** Takes the application's place before the player. */
export async function connect(): Promise<void> {
  platform = await openOwnPlatform();
  addNativePlayerChannel(platform);
  setPlatform(platform);
  platform.channel(channelNames.nativePlayer).handle({ event: (report) => reports.push(report) });
}

/**
 * Reads platform at each call, so this can be defined before connect has set it.
 */
export const call: Caller<NativePlayerCalls> = (method, ...args) =>
  platform.channel(channelNames.nativePlayer).invoke(method, ...args);

export function launch(url: string, more: Partial<NativePlayerLaunch> = {}): NativePlayerLaunch {
  const source = createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering });
  const request = buildLaunchRequest(source, {
    title: "Prueba",
    accent: [0xffff4081, 0xffff8a50],
    background: true,
    startPositionMs: 0,
    subtitleSize: null,
    subtitleColor: null,
    translateLanguages: [],
  });
  // Laid over the finished map, so more replaces fields in the form they have there, not in that
  // of the request.
  return { ...launchRequestToMap(request), ...more };
}

/** What the player has told since the last question. */
export function takeReports(): NativePlayerReport[] {
  // Empties the very array that the handler pushes to, so each report is handed out once.
  return reports.splice(0);
}
